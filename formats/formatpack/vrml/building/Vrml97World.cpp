/*
 * Reads VRML97 files and answers questions about nodes inside prototypes without copying any body.
 * Load parses a file, and the parser calls back into FindPrototype, which may load further files
 * before the first is done. After that, Unfold steps from an instance into its body and remembers
 * the way in a scope, and Follow goes back out along the scopes to find the value that a parameter
 * stands for.
 */
#include "formats/formatpack/vrml/building/Vrml97World.h"

#include "formats/formatpack/vrml/syntax/VrmlFile.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"

#include <filesystem>

namespace {

// Different names for one file, such as through a link, lead to the same entry. When the path
// can't be resolved, the name serves as it is.
std::string GetRealPath(const CString& fileName) {
    std::error_code error;
    const std::filesystem::path path = std::filesystem::canonical(ToUtf8(fileName), error);
    return error ? ToUtf8(fileName) : path.native();
}

}

// The entry counts as READING until the parser returns, so that LoadNamed can tell a file that
// needs itself. Nested loads add entries meanwhile, but those of a map don't move, so the
// reference stays valid.
const CVrml97Document& CVrml97World::Load(const CString& fileName, CVrmlFile& file) {
    File& entry = m_files[GetRealPath(fileName)];
    entry.document.folder = fileStripName(fileName);
    CVrmlTokenizer text(file.ReadText(), VRML_97);
    m_scene.AllowForFile(file.GetLength());
    ParseVrml97(
        text, entry.document, [this](const CVrmlValue& urls) { return FindPrototype(urls); }, m_depth);
    entry.state = File::READ;
    return entry.document;
}

const CVrml97Document* CVrml97World::LoadNamed(const CString& folder, std::string_view url) {
    m_scene.SpendSearch();
    m_scene.Spend(url.size());
    url = url.substr(0, url.find('#'));
    if (url.starts_with(kLocalUrl)) url.remove_prefix(kLocalUrl.size());
    if (url.empty() || url.find("://") != url.npos) return nullptr;
    const CString fileName = fileFindNamed(folder, FromNarrowText(url));
    if (fileName.IsEmpty()) return nullptr;

    const auto [entry, isNew] = m_files.try_emplace(GetRealPath(fileName));
    File& known = entry->second;
    if (!isNew && known.state == File::READING)
        throw CVrmlError{FormatString(VRML_CYCLE, fileStripPath(fileName)), true};
    // A file that failed before isn't tried again.
    if (!isNew) return known.state == File::READ ? &known.document : nullptr;
    m_scene.Get().AddCompanionFile(fileName);
    CString reason;
    try {
        CVrmlFile file(fileName, VRML_97);
        return &Load(fileName, file);
    } catch (const CVrmlError& error) {
        // An error that ends the world, such as a cycle, passes through all nested loads; others
        // cost only this file.
        if (error.endsWorld) throw;
        reason = error.text;
    } catch (const CFileException& error) {
        reason = FromUtf8(error.what());
    }
    known.state = File::UNUSABLE;
    m_scene.Warn(VRML_FILE_NOT_READ, fileStripPath(fileName), reason);
    return nullptr;
}

void CVrml97World::WarnOfMissing(const CVrmlValue& urls) {
    if (!urls.strings.empty()) m_scene.Warn(VRML_FILE_NOT_FOUND, FromNarrowText(urls.strings.front()));
}

const CVrml97Document* CVrml97World::LoadInline(const CVrmlValue& urls) {
    for (const std::string& url : urls.strings)
        if (const CVrml97Document* document = LoadNamed(*urls.folder, url)) return document;
    WarnOfMissing(urls);
    return nullptr;
}

// "shapes.wrl#Box" asks for the prototype Box, and "shapes.wrl" for the first in the file. If a
// file lacks the prototype, the next URL is tried.
const CVrmlClass* CVrml97World::FindPrototype(const CVrmlValue& urls) {
    for (const std::string_view url : urls.strings) {
        const CVrml97Document* document = LoadNamed(*urls.folder, url);
        if (!document) continue;
        const size_t mark = url.find('#');
        m_scene.Spend(document->prototypes.size());
        for (const CVrmlClass* prototype : document->prototypes)
            if (mark == url.npos || prototype->name == url.substr(mark + 1)) return prototype;
    }
    WarnOfMissing(urls);
    return nullptr;
}

// Loops because the first node of a body may be an instance itself. Without a body the node
// becomes null, which ends the loop.
CVrml97Place CVrml97World::Unfold(CVrml97Place place) {
    while (place && place->nodeClass->isPrototype) {
        m_scene.SpendVisit();
        if (!place->nodeClass->body) m_scene.LeaveOut(*place.node);
        if (place->nodeClass->hasScriptedShapes) m_scene.Warn(VRML_SCRIPTED_SHAPES);
        // The set keeps one scope for equal pairs, so that reaching a node again by the same way
        // gives an equal place. The converter's name numbers depend on that.
        place = {place->nodeClass->body, &*m_scopes.insert({place.node, place.scope}).first};
    }
    return place;
}

// If a field in a body IS "color", the value is that of "color" at the instance; if that IS a
// parameter too, the search goes one scope further out.
const CVrmlValue& CVrml97World::Follow(CVrml97Place& place, std::string_view field) {
    const CVrmlValue* value = &place->Get(field);
    // A node among the default values of a prototype has no IS, so every parameter finds its instance.
    while (value->parameter) {
        m_scene.SpendVisit();
        place = {place.scope->instance, place.scope->outer};
        value = &place->Get(*value->parameter);
    }
    return *value;
}

std::vector<CVrml97Place> CVrml97World::GetNodes(CVrml97Place place, std::string_view field) {
    const CVrmlValue& value = Follow(place, field);
    m_scene.Spend(value.nodes.size() * sizeof(CVrml97Place));
    std::vector<CVrml97Place> places;
    // Follow has moved the place, so the nodes get the scope in which they were written, not that
    // of the node asked.
    for (const CVrmlNode* node : value.nodes) places.push_back({node, place.scope});
    return places;
}

CVrml97Place CVrml97World::GetNode(CVrml97Place place, std::string_view field) {
    const CVrmlValue& value = Follow(place, field);
    return value.nodes.empty() ? CVrml97Place() : Unfold({value.nodes.front(), place.scope});
}
