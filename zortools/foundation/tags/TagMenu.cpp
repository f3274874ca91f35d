/*
 * Builds the nested menu from which a tag is picked. BuildTagMenu walks the tag table and hands
 * each tag of an accepted class to a CMenuBuilder. The builder finds or makes the submenu for the
 * tag's class, then inserts an entry that it expands recursively through the parameter table.
 * Entries go to their sorted place as they arrive, so no sorting pass follows. The fixed entries
 * stay unsorted in front.
 */
#include "zortools/foundation/tags/TagMenu.h"

#include "zortools/foundation/tags/Tags.h"
#include "zortools/foundation/tags/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {

using Menu = std::vector<TagMenuEntry>;

bool HasParameters(uint32_t type) {
    return std::ranges::count(GetTagParameters(), type & TAGDATA_TYPE_MASK, &_TagParametersList::appliesTo) > 0;
}

/// "<x(a)>" and "b" give "<x(a(b))>".
CString WithParameter(CString tag, const CString& name) {
    tag.Remove(L'>');
    tag.Remove(L')');
    tag += L'(' + name;
    return tag + CString(L')', int(std::ranges::count(tag.Str(), L'('))) + L'>';
}

// Equal labels keep the order in which they came. The returned reference holds only until the menu
// changes again, since an insertion can move the entries.
TagMenuEntry& InsertSorted(Menu& menu, TagMenuEntry entry) {
    const auto comesLater = [&](const TagMenuEntry& other) { return other.label.CompareNoCase(entry.label) > 0; };
    const auto place = std::ranges::find_if(menu, comesLater);
    return *menu.insert(place, std::move(entry));
}

class CMenuBuilder {
public:
    CMenuBuilder(unsigned flags, const CHashTable<unsigned>* excludedTypes)
        : m_comparableOnly(flags & TAGMENU_COMPARABLE_ONLY), m_excludedTypes(excludedTypes) {}

    void Add(const CTagInfo& tag) {
        const uint32_t type = tag.GetTagFlags();
        // An excluded type is still let through when it has parameters, because one of them may
        // lead to a type that is allowed. MakeEntry then checks each result.
        if (IsUnwanted(type) || (!HasParameters(type) && IsExcluded(type))) return;
        InsertSorted(GetClassMenu(tag.GetClassNameW()), MakeEntry(tag.GetTagFriendlyName(), tag.GetTagName(), type));
    }

    Menu root;

private:
    bool IsUnwanted(uint32_t type) const { return m_comparableOnly && (type & TAGFLAG_NOCOMPARE); }
    bool IsExcluded(uint32_t type) const {
        return m_excludedTypes && m_excludedTypes->IsFound(type & TAGDATA_TYPE_MASK);
    }

    TagMenuEntry MakeEntry(const CString& label, const CString& tag, uint32_t type) const {
        // These cases end the recursion. A file name gives "<x(createdate)>", a date, which opens
        // a further level with "<x(createdate(d))>"; under TAGMENU_COMPARABLE_ONLY the date is
        // already a leaf.
        if ((type & TAGFLAG_FINAL) || (m_comparableOnly && (type & TAGFLAG_NOEXPANDWRITABLE)) || !HasParameters(type))
            return {label, tag};
        TagMenuEntry submenu{label, {}, true};
        for (const _TagParametersList& row : GetTagParameters()) {
            if (row.appliesTo != (type & TAGDATA_TYPE_MASK) || IsUnwanted(row.result) || IsExcluded(row.result))
                continue;
            const CString example = row.exampleId ? L' ' + LoadStringW(row.exampleId) : CString();
            InsertSorted(submenu.entries,
                         MakeEntry(LoadStringW(row.nameId) + example, WithParameter(tag, row.name), row.result));
        }
        return submenu;
    }

    /// A level's name means one submenu, wherever it was made first.
    Menu& GetClassMenu(const CString& className) {
        std::vector<CString> path;
        for (int start = 0, end; start < className.GetLength(); start = end + 2) {
            end = className.Find(L"//", start);
            if (end < 0) end = className.GetLength();
            path.push_back(className.Mid(start, end - start));
            // The first path on which a level name was met replaces the levels read so far. After
            // "A//B", the class "C//B" leads to A, B and makes no submenu C.
            path = m_paths.try_emplace(path.back(), path).first->second;
        }
        Menu* menu = &root;
        for (const CString& level : path) {
            const auto found =
                std::ranges::find_if(*menu, [&](const TagMenuEntry& e) { return e.isSubmenu && e.label == level; });
            menu = &(found != menu->end() ? *found : InsertSorted(*menu, {level, {}, true})).entries;
        }
        return *menu;
    }

    bool m_comparableOnly;
    const CHashTable<unsigned>* m_excludedTypes;
    std::map<CString, std::vector<CString>> m_paths;
};

}

Menu BuildTagMenu(const CTags& tags, unsigned flags, const CHashTable<unsigned>* classes,
                  const CHashTable<unsigned>* excludedTypes) {
    // Without a table even the fixed entries are left out.
    if (!tags.IsInit()) return {};
    CMenuBuilder builder(flags, excludedTypes);
    CString name;
    CTagInfo tag;
    for (unsigned position = tags.GetFirstTag(); position != CTags::kNoTag;) {
        // Moves the position on as well, so the loop has no step of its own.
        tags.GetNextTag(position, name, tag);
        if (!classes || classes->IsFound(tag.GetTagClass())) builder.Add(tag);
    }
    Menu menu;
    if (flags & TAGMENU_NO_CRITERIA) menu.push_back({LoadStringW(TEXT_TAG_NO_CRITERIA), {}});
    if (flags & TAGMENU_ALL_TAGS) {
        menu.push_back({LoadStringW(TEXT_TAG_ALL), L"<alltags>"});
        menu.push_back({LoadStringW(TEXT_TAG_ALL_WRITABLE), L"<allwritabletags>"});
    }
    std::ranges::move(builder.root, std::back_inserter(menu));
    return menu;
}
