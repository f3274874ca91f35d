#include "3dzor/mesh/collections/ElementKinds.h"

#include "platform/core/Numbers.h"

IMPLEMENT_SERIAL(COriginalIndexMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CBackFaceMaterialMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CMaxFaceMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CMaxFaceMethods2, CElementMethods, 1)
IMPLEMENT_SERIAL(CFacePropertyMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(C3DFacePropertyMethods, CElementMethods, 1)

uint32_t COriginalIndexMethods::GetType() const { return "ORIN"_4cc; }
uint32_t CBackFaceMaterialMethods::GetType() const { return "BKMT"_4cc; }
uint32_t CMaxFaceMethods::GetType() const { return "MXDT"_4cc; }
uint32_t CMaxFaceMethods2::GetType() const { return "MXD2"_4cc; }
uint32_t CMaxFaceMethods2::GetBaseType() const { return "MXDT"_4cc; }
uint32_t CFacePropertyMethods::GetType() const { return "FACE"_4cc; }
uint32_t C3DFacePropertyMethods::GetType() const { return "3DFA"_4cc; }
uint32_t C3DFacePropertyMethods::GetBaseType() const { return "FACE"_4cc; }
