/*
 * Replaces four markup characters by entities and back, each in a single pass over the text, so
 * that what one replacement yields is not read again.
 */
#include "zortools/foundation/text/Markup.h"

namespace {

struct Entity {
    wchar_t character;
    std::wstring_view name;
};
constexpr Entity kEntities[] = {{'<', L"&lt;"}, {'>', L"&gt;"}, {'"', L"&quot;"}, {'&', L"&amp;"}};

const Entity* EntityAtStart(std::wstring_view text) {
    for (const Entity& entity : kEntities)
        if (text.starts_with(entity.name)) return &entity;
    return nullptr;
}

}

CString EscapeMarkup(const CString& text) {
    CString result;
    for (std::wstring_view rest = text; !rest.empty(); rest.remove_prefix(1)) {
        const Entity* entity = std::ranges::find(kEntities, rest[0], &Entity::character);
        // An ampersand is escaped only where it would read as an entity: "a & b" stays, but "&lt;"
        // becomes "&amp;lt;", which UnescapeMarkup turns back into "&lt;".
        const bool harmless = entity == std::end(kEntities) || (rest[0] == '&' && !EntityAtStart(rest));
        result += harmless ? rest.substr(0, 1) : entity->name;
    }
    return result;
}

CString UnescapeMarkup(const CString& text) {
    CString result;
    for (std::wstring_view rest = text; !rest.empty();) {
        const Entity* entity = EntityAtStart(rest);
        result += entity ? entity->character : rest[0];
        rest.remove_prefix(entity ? entity->name.size() : 1);
    }
    return result;
}
