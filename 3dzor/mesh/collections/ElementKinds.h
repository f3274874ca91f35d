#pragma once

#include "zortools/foundation/containers/ElementArray.h"

/// A kind of plain data block elements: new ones hold `value` in every 32-bit word.
template <size_t words, uint32_t value> class CWordMethods : public CElementMethods {
public:
    size_t GetSizeof() const override { return 4 * words; }
    void ConstructElement(void* element) const override {
        for (size_t i = 0; i < words; i++) static_cast<uint32_t*>(element)[i] = value;
    }
};

/// The index each point or face had when the block was made: blocks 'POOI' and 'FAOI'.
class COriginalIndexMethods : public CWordMethods<1, 0xFFFFFFFF> {
    DECLARE_SERIAL(COriginalIndexMethods)
    uint32_t GetType() const override;
    uint32_t GetBaseType() const override { return GetType(); }
};

/// The material of a face's back, 0xFFFFFFFF for none: block 'BKMT'.
class CBackFaceMaterialMethods : public CWordMethods<1, 0xFFFFFFFF> {
    DECLARE_SERIAL(CBackFaceMaterialMethods)
    uint32_t GetType() const override;
    uint32_t GetBaseType() const override { return GetType(); }
};

/// A face's smoothing groups: block 'MXEX'.
class CMaxFaceMethods : public CWordMethods<1, 0> {
    DECLARE_SERIAL(CMaxFaceMethods)
    uint32_t GetType() const override;
    uint32_t GetBaseType() const override { return GetType(); }
};

/// A face's smoothing groups, then its material's index: block 'MXE2'.
class CMaxFaceMethods2 : public CWordMethods<2, 0> {
    DECLARE_SERIAL(CMaxFaceMethods2)
    uint32_t GetType() const override;
    uint32_t GetBaseType() const override;
};

/// How face lists store their property records: the flags, and in lists with materials the material's id.
class CFacePropertyMethods : public CWordMethods<1, 0> {
    DECLARE_SERIAL(CFacePropertyMethods)
    uint32_t GetType() const override;
    uint32_t GetBaseType() const override { return GetType(); }
};
class C3DFacePropertyMethods : public CWordMethods<2, 0> {
    DECLARE_SERIAL(C3DFacePropertyMethods)
    uint32_t GetType() const override;
    uint32_t GetBaseType() const override;
};
