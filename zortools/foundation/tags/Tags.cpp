/*
 * Keeps tags in two maps, by name and by identity, that Insert fills together, and replaces their
 * occurrences in texts. GetTagInfo strips an occurrence's parameters, looks up the bare name and
 * passes the parameters on in the CTagInfo, from which GetDataFromTag asks the callback and
 * applies them. Scanning alternates with the caller: StartScan resets the calling thread's state,
 * Scan or RTFScan finds a tag, and the caller supplies its value. Scan copies a text to an output
 * and doesn't look into values, while RTFScan edits in place and goes over inserted values again.
 */
#include "zortools/foundation/tags/Tags.h"

#include "platform/core/Lookup.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/tags/EditableText.h"
#include "zortools/foundation/tags/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

#include <atomic>
#include <mutex>
#include <thread>
#include <utility>

namespace {

// In lower case, as RTFScan compares them with names that InsertTag has lowered.
constexpr wchar_t kIfTag[] = L"<tagifexist>", kEndIfTag[] = L"<tagendifexist>";

// Values come from files: one that holds its own tag, perhaps many times, must not grow without end.
constexpr size_t kDeepestValue = 8;
// The depth bounds a value that holds its own tag once: eight replacements nest, and the ninth
// occurrence stays as text. This total bounds values with several copies: at ten each, the eighth
// level alone would take ten million replacements.
constexpr int kMostTagsInValues = 1000;

/// The row of the last parameter; null without parameters, or when one is unknown.
const _TagParametersList* LastParameter(const CTagInfo& info) {
    const _TagParametersList* last = nullptr;
    for (const CString& name : SplitTagParameters(info.GetParameters()))
        if (!(last = FindTagParameter(name))) break;
    return last;
}

void Erase(CEditableText& text, int start, int end) {
    text.SetSel(start, end);
    text.ReplaceSel({});
}

bool IsBreakAt(const CEditableText& text, int at) { return text.GetTextRange(at, at + 1) == L"\n"; }

/// Returns whether the line was empty and has gone; the last one takes the break before it along.
bool EraseLineIfEmpty(CEditableText& text, int at) {
    const int length = text.GetTextLength();
    // A line is empty when a break or an edge of the text lies on both sides of the position.
    if (length == 0 || (at > 0 && !IsBreakAt(text, at - 1)) || (at < length && !IsBreakAt(text, at))) return false;
    at = std::min(at, length - 1);
    Erase(text, at, at + 1);
    return true;
}

}

struct CTags::ScanState {
    struct Range {
        int start, end;
    };

    /// Ends the innermost block, whose closing tag is at the position.
    void CloseBlock(CEditableText& edit, int end) {
        const Range opening = openBlocks.back();
        openBlocks.pop_back();
        int next = opening.start; // where the scan goes on
        // The closing tag goes before the opening one, so that the offsets in `opening` still
        // hold. If no value was empty, only the tags go: with the opening tag at 0 to 12, three
        // letters and the closing tag at 15 to 30, the scan goes on at 3. Otherwise `end` stays
        // behind the closing tag and the erasure below takes the whole block. Clearing the flag
        // keeps an inner block's empty value from removing the outer block.
        if (!std::exchange(emptySeen, false)) {
            Erase(edit, position, end);
            if (position < edit.GetTextLength()) EraseLineIfEmpty(edit, position);
            next += position - opening.end;
            end = opening.end;
        }
        Erase(edit, opening.start, end);
        // The break that went lay before `next` if the block's content was kept, hence the step
        // back; a removed block already has `next` at its start.
        if (EraseLineIfEmpty(edit, opening.start)) next = std::max(opening.start, next - 1);
        position = next;
    }

    /// Whether the tag at the position lies in a value that may not grow further.
    bool IsTooDeep(int length) {
        while (!valueEnds.empty() && length - valueEnds.back() <= position) valueEnds.pop_back();
        // Values that the scan has passed are off the stack by now, which SetRTFTag needs to tell
        // whether a tag lies in a value. Outside values no limit applies.
        return !valueEnds.empty() && (valueEnds.size() >= kDeepestValue || tagsInValues >= kMostTagsInValues);
    }

    CString text; // of a plain scan
    int position = 0;
    bool emptySeen = false;
    std::vector<Range> openBlocks;
    // Replacing text before such an end moves its offset but not its distance from the text's end,
    // so the entries need no update.
    std::vector<int> valueEnds; // of the values around the position, counted from the text's end
    int tagEnd = 0;             // of the tag last found, counted likewise
    int tagsInValues = 0;
};

// The lock guards the map alone. Its nodes stay in place when other threads add theirs, so each
// thread can use its own state after the lock is released.
struct CTags::Scans {
    std::mutex lock;
    std::map<std::thread::id, ScanState> ofThread;
};

CString CTagInfo::GetTagFriendlyName() const {
    return m_friendlyNameId ? LoadStringW(m_friendlyNameId) : m_description;
}

CString CTagInfo::GetClassNameW() const {
    return m_classNameId == kNoClassName ? CString() : LoadStringW(m_classNameId);
}

CTags::CTags() : m_scans(std::make_unique<Scans>()) {}

CTags::CTags(const CTags& other) : CTags() { *this = other; }

CTags& CTags::operator=(const CTags& other) {
    m_byName = other.m_byName;
    m_byIdentity = other.m_byIdentity;
    return *this;
}

// Defined here because the unique_ptr needs the complete Scans to delete it.
CTags::~CTags() = default;

void CTags::InitTags(CTags& tags) {
    static std::atomic_flag done;
    if (done.test_and_set()) return;
    tags.InsertTag(kIfTag, TAGFLAG_NOCOMPARE, "TAGC"_4cc, "IFNE"_4cc, TEXT_TAG_BEGIN_OF_TEST, TEXT_TAG_CONDITIONALS);
    tags.InsertTag(kEndIfTag, TAGFLAG_NOCOMPARE, "TAGC"_4cc, "EINE"_4cc, TEXT_TAG_END_OF_TEST, TEXT_TAG_CONDITIONALS);
}

void CTags::InsertTag(const CString& name, unsigned dataType, unsigned tagClass, unsigned id, unsigned friendlyNameId,
                      unsigned classNameId, TagCallback callback, void* callbackData) {
    CTagInfo info(tagClass, id);
    info.m_name = CString(name).MakeLower();
    info.m_dataType = dataType;
    info.m_friendlyNameId = friendlyNameId;
    info.m_classNameId = classNameId;
    info.m_callback = callback;
    info.m_callbackData = callbackData;
    Insert(info);
}

void CTags::InsertTag(const CString& name, unsigned dataType, unsigned tagClass, unsigned id, const char* description,
                      unsigned classNameId, TagCallback callback, void* callbackData) {
    // `0u` matches the unsigned overload exactly; a plain 0 would fit the description pointer
    // equally well. The id 0 makes GetTagFriendlyName use the description.
    InsertTag(name, dataType, tagClass, id, 0u, classNameId, callback, callbackData);
    CTagInfo info = Find({id, tagClass});
    if (description) info.m_description = FromUtf8(description);
    Insert(info);
}

void CTags::RemoveTag(const CString& name) {
    if (const auto removed = m_byName.extract(name)) m_byIdentity.erase(removed.mapped().m_identity);
}

void CTags::RemoveTagByClass(unsigned tagClass) {
    const auto isOfClass = [&](const auto& entry) { return entry.second.GetTagClass() == tagClass; };
    std::erase_if(m_byName, isOfClass);
    std::erase_if(m_byIdentity, isOfClass);
}

// The text must end with its closing bracket, which is cut off by position: a 21-character
// occurrence with its parenthesis at 5 yields 15 characters of parameters. Blanks are removed only
// when there are parameters, so a plain name is looked up with its blanks.
void CTags::ExtractParam(CString& text, CString& parameters) {
    text.MakeLower();
    parameters.Empty();
    const int open = text.Find(L'(');
    if (open < 0) return;
    parameters = text.Mid(open, text.GetLength() - 1 - open);
    text = text.Left(open) + L'>';
    parameters.Remove(L' ');
    text.Remove(L' ');
}

CTagInfo CTags::Find(const CTagID& identity) const { return GetValueOr(m_byIdentity, identity, {}); }

bool CTags::GetTagInfo(const CString& tag, CTagInfo& info) const {
    CString name = tag, parameters;
    ExtractParam(name, parameters);
    const CTagInfo* const found = FindValue(m_byName, name);
    if (!found) return false;
    info = *found;
    info.m_parameters = parameters;
    return true;
}

bool CTags::IsTagValid(const CString& tag) const {
    CTagInfo info;
    return GetTagInfo(tag, info);
}

unsigned CTags::GetTagID(const CString& tag, unsigned& tagClass) const {
    CTagInfo info;
    if (GetTagInfo(tag, info)) tagClass = info.GetTagClass();
    return info.GetTagID();
}

unsigned CTags::GetTagDataType(const CString& tag) const {
    CTagInfo info;
    if (!GetTagInfo(tag, info)) return 0;
    const _TagParametersList* const last = LastParameter(info);
    return (last ? last->result : info.GetTagFlags()) & TAGDATA_TYPE_MASK;
}

CString CTags::GetTagFriendlyName(const CString& tag) const {
    CTagInfo info;
    if (!GetTagInfo(tag, info)) return {};
    const _TagParametersList* const last = LastParameter(info);
    return last ? LoadStringW(last->nameId) : info.GetTagFriendlyName();
}

bool CTags::CanCompareTag(const CString& tag) const {
    CTagInfo info;
    if (!GetTagInfo(tag, info)) return false;
    const _TagParametersList* const last = LastParameter(info);
    return !((last ? last->result : info.GetTagFlags()) & TAGFLAG_NOCOMPARE);
}

// The position is an index into the map, walked from the start on each call. It becomes kNoTag
// along with the last tag, so a caller must use that tag before testing the position.
void CTags::GetNextTag(unsigned& position, CString& name, CTagInfo& info) const {
    if (position < m_byName.size()) std::tie(name, info) = *std::next(m_byName.begin(), position++);
    if (position >= m_byName.size()) position = kNoTag;
}

// True means only that the callback gave a value. The result of the conversion is not passed on,
// so a caller that needs the wanted type has to check the value's type.
bool CTags::GetDataFromTag(const CTagInfo& info, CTagValue& value, _TAGDATA_INFO wanted) const {
    if (!info.m_callback || !info.m_callback(info, value, wanted)) return false;
    value.HandleParametersAndConvertToType(wanted, info.m_parameters);
    return true;
}

CTags::ScanState* CTags::GetScanState() {
    const std::lock_guard lock(m_scans->lock);
    return FindValue(m_scans->ofThread, std::this_thread::get_id());
}

void CTags::StartScan(const CString& text) {
    const std::lock_guard lock(m_scans->lock);
    (m_scans->ofThread[std::this_thread::get_id()] = {}).text = text;
}

bool CTags::Scan(CString& out, CTagInfo& info) {
    ScanState* const scan = GetScanState();
    if (!scan) return false;
    info.Init();
    const CString& text = scan->text;
    // An unknown tag leaves the scan's position alone, so its text is copied together with what
    // surrounds it once a known tag or the end is reached.
    for (int open = text.Find(L'<', scan->position), close; open >= 0; open = text.Find(L'<', close)) {
        close = text.Find(L'>', open);
        if (close < 0) break;
        open = int(text.Str().rfind(L'<', size_t(close))); // those before are plain text
        if (!GetTagInfo(text.Mid(open, close + 1 - open), info)) continue;
        out += text.Mid(scan->position, open - scan->position);
        scan->position = close + 1;
        return true;
    }
    // Moving the position to the end makes a further call append nothing.
    out += text.Mid(std::exchange(scan->position, text.GetLength()));
    return false;
}

bool CTags::RTFScan(CEditableText& text, CTagInfo& info) {
    ScanState* const scan = GetScanState();
    if (!scan) return false;
    info.Init();
    for (int open; (open = text.FindCharacter(L'<', scan->position)) >= 0;) {
        const int end = text.FindCharacter(L'>', open) + 1;
        if (end == 0) break;
        // Moves to the last opening bracket before the closing one; those before it are plain
        // text.
        for (; open >= 0 && open < end; open = text.FindCharacter(L'<', open + 1)) scan->position = open;

        if (!GetTagInfo(text.GetTextRange(scan->position, end), info)) {
            scan->position = end;
        } else if (info.m_name == kIfTag) {
            scan->emptySeen = false;
            scan->openBlocks.push_back({std::exchange(scan->position, end), end});
        } else if (info.m_name == kEndIfTag && !scan->openBlocks.empty()) {
            scan->CloseBlock(text, end);
        } else if (info.m_name == kEndIfTag || scan->IsTooDeep(text.GetTextLength())) {
            scan->position = end;
        } else {
            // The position stays at the tag's start, so the next call searches the value that
            // SetRTFTag puts there. That call replaces the selection made here, which must not
            // change in between.
            scan->tagEnd = text.GetTextLength() - end;
            text.SetSel(scan->position, end);
            return true;
        }
    }
    while (EraseLineIfEmpty(text, text.GetTextLength())) {
    }
    return false;
}

bool CTags::SetRTFTag(CEditableText& text, const CString& value) {
    ScanState* const scan = GetScanState();
    if (!scan) return false;
    if (value.IsEmpty()) scan->emptySeen = true;
    // Counted before the push, so that only tags found inside a value count towards the limit.
    if (!scan->valueEnds.empty()) ++scan->tagsInValues;
    scan->valueEnds.push_back(scan->tagEnd);
    text.ReplaceSel(value);
    return true;
}
