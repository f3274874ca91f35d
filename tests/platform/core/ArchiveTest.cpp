/*
 * Checks the byte form of counts, texts and object graphs in an archive, and that damaged input is
 * refused. Stored runs a writer over a memory file and returns the bytes, and Load hands such
 * bytes to a reader, whole, cut short or made by hand. The objects are links of a chain that store
 * and load their successor, so one WriteObject or ReadObject walks a whole chain by recursion.
 */
#include "platform/core/Archive.h"

#include <gtest/gtest.h>
#include <memory>

namespace {

class CLink : public CObject {
    DECLARE_SERIAL(CLink)
public:
    // A link owns the next one, so freeing the head frees the chain, and a pointer to a later link
    // must not be freed as well.
    ~CLink() override { delete m_next; }
    // Both branches must keep the same order, value before link, or everything after the first
    // link is misread.
    void Serialize(CArchive& archive) override {
        if (archive.IsStoring()) {
            archive << m_value;
            archive.WriteObject(m_next);
        } else {
            archive >> m_value;
            m_next = static_cast<CLink*>(archive.ReadObject(RUNTIME_CLASS(CLink)));
        }
    }
    int m_value = 0;
    CLink* m_next = nullptr;
};
IMPLEMENT_SERIAL(CLink, CObject, 3)

class CKnot : public CLink {
    DECLARE_SERIAL(CKnot)
};
IMPLEMENT_SERIAL(CKnot, CLink, 3)

std::string Stored(auto&& write) {
    CMemFile file;
    CArchive archive(&file, CArchive::store);
    write(archive);
    // Whatever the archive may still hold back has to be in the file before its bytes are taken.
    archive.Close();
    const auto bytes = file.GetBytes();
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

void Load(std::string_view stored, auto&& read) {
    CMemFile file(std::as_bytes(std::span(stored)));
    CArchive archive(&file, CArchive::load);
    read(archive);
}

} // namespace

TEST(Archive, StoredFormOfCountsAndTexts) {
    EXPECT_EQ(Stored([](CArchive& a) { a.WriteCount(5); }), std::string("\5\0", 2));
    // FFFF is the mark of a longer count, so this value needs the mark and then 32 bits of its
    // own.
    EXPECT_EQ(Stored([](CArchive& a) { a.WriteCount(0xFFFF); }), std::string("\xFF\xFF\xFF\xFF\0\0", 6));
    EXPECT_EQ(Stored([](CArchive& a) { a.WriteString(CStringA("ab")); }), "\2ab");
    EXPECT_EQ(Stored([](CArchive& a) { a.WriteString(CStringW(L"a")); }), std::string("\xFF\xFE\xFF\1a\0", 6));
    EXPECT_EQ(Stored([](CArchive& a) { a.WriteString(CStringW(L'x', 254)); }).size(), 4u + 508);
    // At 255 the length byte becomes the mark FF, and the length follows in 16 bits as FF 00.
    EXPECT_EQ(Stored([](CArchive& a) { a.WriteString(CStringW(L'x', 255)); }).substr(0, 6),
              "\xFF\xFE\xFF\xFF\xFF" + std::string(1, '\0'));

    Load(Stored([](CArchive& a) { a.WriteString(CStringW(L"\u00E9")), a.WriteString(CStringA("\xE9")); }),
         [](CArchive& a) {
             CStringA narrow;
             CStringW wide;
             a.ReadString(narrow), a.ReadString(wide);
             EXPECT_EQ(narrow, "\xC3\xA9");
             EXPECT_EQ(wide, L"\u00E9");
         });
}

TEST(Archive, LengthsOfEverySizeComeBack) {
    // The values lie around the limits of the shorter forms. For texts 0xFFFE is one, too, since
    // FF FE FF announces wide characters and cannot also be a length.
    for (const uint32_t length : {0u, 0xFEu, 0xFFu, 0xFFFDu, 0xFFFEu, 0xFFFFu, 0x10000u}) {
        const std::string stored = Stored([&](CArchive& a) {
            a.WriteCount(length);
            a.WriteString(CStringA('x', int(length)));
        });
        CMemFile file(std::as_bytes(std::span(stored)));
        // If this archive reads ahead, it has to set the file back when it ends, or the text would
        // be read from too far on.
        EXPECT_EQ(CArchive(&file, CArchive::load).ReadCount(), length);
        CStringA text;
        CArchive(&file, CArchive::load).ReadString(text); // goes on where the other one stopped
        EXPECT_EQ(text.Str().size(), length);
    }
}

TEST(Archive, ObjectsComeBackByNameAndReference) {
    CLink first;
    first.m_value = 1;
    first.m_next = new CLink;
    first.m_next->m_value = 2;
    const std::string stored = Stored([&](CArchive& a) {
        a.WriteObject(&first);
        a.WriteObject(first.m_next);
        a.WriteObject(nullptr);
    });
    EXPECT_EQ(stored.substr(0, 11), std::string("\xFF\xFF\3\0\5\0CLink", 11));
    Load(stored, [](CArchive& a) {
        const std::unique_ptr<CObject> loaded(a.ReadObject(RUNTIME_CLASS(CLink)));
        auto* link = static_cast<CLink*>(loaded.get());
        EXPECT_EQ(link->m_next->m_value, 2);
        EXPECT_EQ(a.ReadObject(), link->m_next);
        EXPECT_EQ(a.ReadObject(), nullptr);
    });
    // The last thing stored is a null, so even a single missing byte stops the third read. The
    // later two results are not freed, because the second is a link that the loaded chain already
    // owns.
    for (size_t length = 0; length < stored.size(); length++)
        Load(std::string_view(stored).substr(0, length), [](CArchive& a) {
            const auto readAll = [&] {
                const std::unique_ptr<CObject> loaded(a.ReadObject());
                a.ReadObject();
                a.ReadObject();
            };
            EXPECT_THROW(readAll(), CArchiveException);
        });
}

TEST(Archive, TellsManyObjectsApart) {
    constexpr size_t kObjects = 0x8000; // references from 0x7FFF on take 32 bits
    std::vector<CLink> links(kObjects);
    const std::string stored = Stored([&](CArchive& a) {
        for (CLink& link : links) a.WriteObject(&link);
        a.WriteObject(&links.back());
    });
    // The class has number 1 and the objects count from 2, which makes the last one 0x8001, stored
    // as the mark 7FFF and 32 bits.
    EXPECT_EQ(stored.substr(stored.size() - 6), std::string("\xFF\x7F\1\x80\0\0", 6));
    Load(stored, [&](CArchive& a) {
        std::vector<std::unique_ptr<CObject>> loaded(kObjects);
        for (auto& object : loaded) object.reset(a.ReadObject());
        EXPECT_EQ(a.ReadObject(), loaded.back().get());
    });
}

TEST(Archive, DamagedClaimsAreRefused) {
    const auto refused = [](std::string_view stored, CArchiveException::Cause cause) {
        Load(stored, [&](CArchive& a) {
            try {
                a.ReadObject(RUNTIME_CLASS(CKnot));
                ADD_FAILURE() << cause;
            } catch (const CArchiveException& reason) {
                EXPECT_EQ(reason.m_cause, cause);
            }
        });
    };
    refused({"\xFF\xFF\3\0\5\0CLunk", 11}, CArchiveException::badClass); // an unknown one
    refused({"\xFF\xFF\3\0\5\0CLink", 11}, CArchiveException::badClass); // not the one that has its place here
    refused({"\xFF\xFF\4\0\5\0CKnot", 11}, CArchiveException::badSchema);
    refused({"\xFF\xFF\3\0\xFF\xFF", 6}, CArchiveException::badClass); // an endless name
    refused({"\5\0", 2}, CArchiveException::badIndex);                 // an object that never was
    // The high bit tells a class from an object, so these bytes, 0x8005, ask for class 5.
    refused({"\5\x80", 2}, CArchiveException::badIndex);               // a class that never was
    std::string deep("\xFF\xFF\3\0\5\0CKnot", 11);
    // Each round adds a value of 0 and then 0x8001, a new object of class 1, as the next link.
    // Loading goes one call deeper per link, so the archive has to give up before the stack does.
    for (int i = 0; i < 20000; i++) deep.append("\0\0\0\0\1\x80", 6);
    refused(deep, CArchiveException::genericException);
    Load({"\xFF\xFF\xFF\xFF\xFF\xFF\x7F", 7}, [](CArchive& a) {
        CStringA text;
        EXPECT_THROW(a.ReadString(text), CArchiveException);
    });
}
