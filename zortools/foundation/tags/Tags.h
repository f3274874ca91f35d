#pragma once

#include "zortools/foundation/tags/TagParameters.h"
#include "zortools/foundation/tags/TagValue.h"

#include <map>
#include <memory>

class CEditableText;
class CTagInfo;

struct CTagID {
    uint32_t id = 0;
    uint32_t tagClass = 0;
    auto operator<=>(const CTagID&) const = default;
};

/// Fills the tag's value; 0 when there is none.
using TagCallback = int (*)(const CTagInfo& tag, CTagValue& value, _TAGDATA_INFO wanted);

/// A registered tag, with the parameters of the occurrence at hand.
class CTagInfo {
public:
    static constexpr unsigned kNoClassName = 0xFFFFFFFF;

    CTagInfo() = default;
    CTagInfo(unsigned tagClass, unsigned id) : m_identity{id, tagClass} {}
    /// Clears all but the identity.
    void Init() { *this = CTagInfo(GetTagClass(), GetTagID()); }

    unsigned GetTagID() const { return m_identity.id; }
    unsigned GetTagClass() const { return m_identity.tagClass; }
    /// In lower case, with its angle brackets.
    const CString& GetTagName() const { return m_name; }
    CString GetTagFriendlyName() const;
    /// "//" separates its levels.
    CString GetClassNameW() const;
    _TAGDATA_INFO GetTagDataType() const { return _TAGDATA_INFO(m_dataType & TAGDATA_TYPE_MASK); }
    /// The value type and the TagFlags.
    uint32_t GetTagFlags() const { return m_dataType; }
    /// Such as "(createdate(d))".
    const CString& GetParameters() const { return m_parameters; }
    void* GetCallbackData() const { return m_callbackData; }

private:
    friend class CTags;

    CTagID m_identity;
    CString m_name;
    CString m_description;
    uint32_t m_dataType = 0;
    unsigned m_friendlyNameId = 0;
    unsigned m_classNameId = 0;
    TagCallback m_callback = nullptr;
    void* m_callbackData = nullptr;
    CString m_parameters;
};

/// A table of tags: placeholders such as "<name>" or "<file(createdate(d))>", in any letter case, which are replaced
/// by values when a text is produced. What is not registered stays in the text as it is.
///
/// Several threads may scan at once, each with a scan of its own; the tags must not change meanwhile.
class CTags {
public:
    static constexpr unsigned kNoTag = 0xFFFFFFFF;

    CTags();
    /// A copy has the tags, and no running scans.
    CTags(const CTags& other);
    CTags& operator=(const CTags& other);
    virtual ~CTags();

    /// Gives the first table that asks, and no other, "<tagifexist>" and "<tagendifexist>".
    static void InitTags(CTags& tags);
    /// `dataType` is a value type with TagFlags. A tag of the same name is replaced.
    void InsertTag(const CString& name, unsigned dataType, unsigned tagClass, unsigned id, unsigned friendlyNameId,
                   unsigned classNameId, TagCallback callback = nullptr, void* callbackData = nullptr);
    void InsertTag(const CString& name, unsigned dataType, unsigned tagClass, unsigned id, const char* description,
                   unsigned classNameId, TagCallback callback = nullptr, void* callbackData = nullptr);
    /// By its name as registered, in lower case.
    void RemoveTag(const CString& name);
    void RemoveTagByClass(unsigned tagClass);

    /// Splits an occurrence into its name and its parameters, both in lower case.
    static void ExtractParam(CString& text, CString& parameters);

    // About an occurrence, or an identity; an unknown one gives false, 0 or an empty text.
    bool IsInit() const { return !m_byName.empty(); }
    bool IsTagValid(const CString& tag) const;
    bool GetTagInfo(const CString& tag, CTagInfo& info) const;
    unsigned GetTagID(const CString& tag, unsigned& tagClass) const;
    CString GetTagName(unsigned tagClass, unsigned id) const { return Find({id, tagClass}).GetTagName(); }
    CString GetTagFriendlyName(unsigned tagClass, unsigned id) const {
        return Find({id, tagClass}).GetTagFriendlyName();
    }
    unsigned GetTagFlags(unsigned tagClass, unsigned id) const { return Find({id, tagClass}).GetTagFlags(); }
    /// These three answer for the last parameter, or for the tag itself when one of its parameters is unknown.
    unsigned GetTagDataType(const CString& tag) const;
    CString GetTagFriendlyName(const CString& tag) const;
    bool CanCompareTag(const CString& tag) const;

    /// In the order of the names: `for (unsigned at = GetFirstTag(); at != kNoTag;) GetNextTag(at, name, info);`
    unsigned GetFirstTag() const { return IsInit() ? 0 : kNoTag; }
    void GetNextTag(unsigned& position, CString& name, CTagInfo& info) const;

    /// Asks the tag's callback, applies the parameters and converts; false when the tag gives no value.
    bool GetDataFromTag(const CTagInfo& info, CTagValue& value, _TAGDATA_INFO wanted) const;

    /// `StartScan(text); while (Scan(out, info)) out += ValueOf(info);`
    void StartScan(const CString& text);
    /// Appends the text up to the next tag; false at the end.
    bool Scan(CString& out, CTagInfo& info);

    /// `StartRTFScan(); while (RTFScan(edit, info)) SetRTFTag(edit, ValueOf(info));`
    ///
    /// Tags inside values are replaced in turn, to a limited depth. A block from "<tagifexist>" to "<tagendifexist>"
    /// goes when a value since the last of these tags was empty. Empty lines at the end go too.
    void StartRTFScan() { StartScan({}); }
    /// Selects the next tag; false at the end.
    bool RTFScan(CEditableText& text, CTagInfo& info);
    bool SetRTFTag(CEditableText& text, const CString& value);

private:
    struct ScanState;
    struct Scans;

    CTagInfo Find(const CTagID& identity) const;
    void Insert(const CTagInfo& info) { m_byName[info.m_name] = m_byIdentity[info.m_identity] = info; }
    ScanState* GetScanState();

    std::map<CString, CTagInfo> m_byName;
    std::map<CTagID, CTagInfo> m_byIdentity;
    std::unique_ptr<Scans> m_scans;
};
