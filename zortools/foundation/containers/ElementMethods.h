#pragma once

#include "zortools/foundation/containers/InstanciatedObject.h"
#include "zortools/foundation/containers/ObjectEx.h"

#include <cstddef>
#include <cstdint>

/// Says what the elements of a CElementArray are; all arrays of one kind may share it. A stream names the class, so a
/// concrete one is serialisable.
class CElementMethods : public CInstanciatedObject, public CObjectEx {
    DECLARE_SERIAL(CElementMethods)
public:
    /// False for elements that are plain bytes. Those are constructed, but copied, moved and stored as bytes.
    virtual bool IsObject() const { return false; }
    virtual size_t GetSizeof() const = 0;
    /// Four-character codes of the element kind and of the kind that it extends.
    virtual uint32_t GetType() const = 0;
    virtual uint32_t GetBaseType() const = 0;
    bool IsKindOf(const CElementMethods& other) const { return GetBaseType() == other.GetType(); }

    /// Makes a new element in raw memory. New plain elements are all alike.
    virtual void ConstructElement(void* element) const = 0;

    // For objects only. Their bytes may be moved to another place.
    virtual void DestructElement(void*) const {}
    virtual void CopyElement(void* /*to*/, const void* /*from*/) const {}
    virtual void SerializeElement(CArchiveEx&, void* /*element*/) const {}
    /// Between related kinds.
    virtual void CopyElement(void* /*to*/, const CElementMethods& /*toMethods*/, const void* /*from*/,
                             const CElementMethods& /*fromMethods*/) const {}
};
