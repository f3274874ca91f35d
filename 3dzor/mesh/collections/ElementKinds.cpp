/*
 * Gives the element kinds their run-time class records, by which archives name the classes and
 * create their objects.
 */
#include "3dzor/mesh/collections/ElementKinds.h"

IMPLEMENT_SERIAL(COriginalIndexMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CBackFaceMaterialMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CMaxFaceMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(CMaxFaceMethods2, CElementMethods, 1)
IMPLEMENT_SERIAL(CFacePropertyMethods, CElementMethods, 1)
IMPLEMENT_SERIAL(C3DFacePropertyMethods, CElementMethods, 1)
