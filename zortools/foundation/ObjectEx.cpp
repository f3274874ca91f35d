/*
 * Registers CObjectEx as an abstract class derived from CObject.
 */
#include "zortools/foundation/ObjectEx.h"

IMPLEMENT_ABSTRACT(CObjectEx, CObject)
