/*
 * Checks two foundations of object handling: streaming objects through an archive that carries
 * user data, and counting the owners of shared objects. Counters outside the objects record what
 * happens, one raised by each Serialize() call, the other following constructors and destructors.
 */
#include "zortools/foundation/containers/ObjectEx.h"

#include "zortools/foundation/containers/InstanciatedObject.h"

#include <gtest/gtest.h>

namespace {

/// Stores what the archive's user data points to.
class CContextReader : public CObjectEx {
    DECLARE_SERIAL(CContextReader)
public:
    // Runs for storing and loading alike, so a trip out and back adds 2. The archive's data must
    // point to an int by then.
    void Serialize(CArchiveEx& archive) override { *static_cast<int*>(archive.GetData()) += 1; }
};
IMPLEMENT_SERIAL(CContextReader, CObjectEx, 1)

struct CShared : CInstanciatedObject {
    explicit CShared(int& living) : m_living(living) { ++m_living; }
    CShared(const CShared& other) : CInstanciatedObject(other), m_living(other.m_living) { ++m_living; }
    ~CShared() override { --m_living; }
    int& m_living;
};

} // namespace

TEST(ObjectEx, ObjectsSeeTheArchiveThatStoresThem) {
    int calls = 0;
    CMemFile file;
    CContextReader object;
    CArchiveEx out(&file, CArchive::store);
    out.SetData(&calls);
    out << &object << CString(L"wide") << 5;
    out.Close();

    // Close() has flushed the archive, so the file is complete before it is read.
    file.SeekToBegin();
    CArchiveEx in(&file, CArchive::load);
    in.SetData(&calls);
    CObject* loaded;
    CStringA text;
    int number;
    in >> loaded >> text >> number;
    EXPECT_EQ(calls, 2);
    EXPECT_TRUE(loaded->IsKindOf(RUNTIME_CLASS(CContextReader)));
    EXPECT_EQ(text, "wide");
    EXPECT_EQ(number, 5);
    // The archive created this object, and it belongs to the caller.
    delete loaded;
}

TEST(InstanciatedObject, LivesAsLongAsItsOwners) {
    int living = 0;
    CRef first(new CShared(living));
    {
        const CRef second = first;
        EXPECT_EQ(first->GetRefCount(), 2);
        const CRef copy(new CShared(*first)); // a copy has its own owners
        EXPECT_EQ(copy->GetRefCount(), 1);
        EXPECT_EQ(living, 2);
    }
    EXPECT_EQ(living, 1);
    first->AddRef();
    // Detach() hands over the reference without releasing it. With the added one there are two, so
    // only the second DeleteMe() destroys the object.
    CShared* const bare = first.Detach();
    EXPECT_FALSE(DeleteMe(bare));
    EXPECT_TRUE(DeleteMe(bare));
    EXPECT_EQ(living, 0);
    EXPECT_TRUE(DeleteMe(nullptr));
}
