#pragma once

#include "zortools/foundation/containers/ArchiveEx.h"

/// Base of every class that can be stored. Such objects are read and written through a CArchiveEx only.
class CObjectEx : public CObject {
    DECLARE_SERIAL(CObjectEx)
public:
    virtual void Serialize(CArchiveEx&) {}

private:
    void Serialize(CArchive& archive) final { Serialize(static_cast<CArchiveEx&>(archive)); }
};
