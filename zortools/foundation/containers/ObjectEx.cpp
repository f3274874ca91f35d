/*
 * Pairs the DECLARE_SERIAL of the class with its IMPLEMENT_ABSTRACT, naming CObject as its base.
 */
#include "zortools/foundation/containers/ObjectEx.h"

IMPLEMENT_ABSTRACT(CObjectEx, CObject)
