#pragma once

#include "platform/core/Numbers.h"
#include "zortools/foundation/containers/ElementArray.h"

/// A kind of plain data block elements: new ones hold `value` in every 32-bit word. Streams of scenes name the class,
/// and no earlier version reads them with one that it doesn't know. So new blocks use a class that is here.
template <size_t words, uint32_t value, uint32_t type, uint32_t baseType = type>
class CWordMethods : public CElementMethods {
public:
    uint32_t GetType() const override { return type; }
    uint32_t GetBaseType() const override { return baseType; }
    size_t GetSizeof() const override { return 4 * words; }
    void ConstructElement(void* element) const override {
        for (size_t i = 0; i < words; i++) static_cast<uint32_t*>(element)[i] = value;
    }
};

/// The index each point or face had when the block was made: blocks 'POOI' and 'FAOI'.
class COriginalIndexMethods : public CWordMethods<1, 0xFFFFFFFF, "ORIN"_4cc> {
    DECLARE_SERIAL(COriginalIndexMethods)
};

/// The material of a face's back, 0xFFFFFFFF for none: block 'BKMT'.
class CBackFaceMaterialMethods : public CWordMethods<1, 0xFFFFFFFF, "BKMT"_4cc> {
    DECLARE_SERIAL(CBackFaceMaterialMethods)
};

/// Bits that neighbours have in common: a face's smoothing groups, block 'MXEX', or how a point is the end of hidden
/// edges, block 'HDED'.
class CMaxFaceMethods : public CWordMethods<1, 0, "MXDT"_4cc> {
    DECLARE_SERIAL(CMaxFaceMethods)
};

/// A face's smoothing groups, then its material's index: block 'MXE2'.
class CMaxFaceMethods2 : public CWordMethods<2, 0, "MXD2"_4cc, "MXDT"_4cc> {
    DECLARE_SERIAL(CMaxFaceMethods2)
};

/// How face lists store their property records: the flags, and in lists with materials the material's id.
class CFacePropertyMethods : public CWordMethods<1, 0, "FACE"_4cc> {
    DECLARE_SERIAL(CFacePropertyMethods)
};
class C3DFacePropertyMethods : public CWordMethods<2, 0, "3DFA"_4cc, "FACE"_4cc> {
    DECLARE_SERIAL(C3DFacePropertyMethods)
};
