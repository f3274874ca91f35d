#pragma once

#include "formats/formatpack/vrml/building/VrmlScene.h"
#include "formats/formatpack/vrml/syntax/Vrml97Parser.h"

class CVrmlFile;

constexpr std::string_view kLocalUrl = "file://"; // with the path behind

/// The instance of a prototype in whose body a node stands, and where that stands in turn.
struct CVrml97Scope {
    const CVrmlNode* instance;
    const CVrml97Scope* outer;

    auto operator<=>(const CVrml97Scope&) const = default;
};

/// A node at one place of the world. The body of a prototype has many, so its instances need no copies.
struct CVrml97Place {
    const CVrmlNode* node = nullptr;
    const CVrml97Scope* scope = nullptr;

    explicit operator bool() const { return node; }
    const CVrmlNode* operator->() const { return node; }
    auto operator<=>(const CVrml97Place&) const = default;
};

/// A VRML97 file with the local files that it names, each read once. Operations throw `CVrmlError`.
class CVrml97World {
public:
    explicit CVrml97World(CVrmlScene& scene) : m_scene(scene) {}

    const CVrml97Document& Load(const CString& fileName, CVrmlFile& file);
    /// The first that can be read; null, with a warning, when there is none.
    const CVrml97Document* LoadInline(const CVrmlValue& urls);

    /// For an instance the first node of its prototype, and so on; none, with a warning, when that has no body.
    CVrml97Place Unfold(CVrml97Place place);
    /// The value of a field, wherever it IS.
    const CVrmlValue& Get(CVrml97Place place, std::string_view field) { return Follow(place, field); }
    /// As they are written.
    std::vector<CVrml97Place> GetNodes(CVrml97Place place, std::string_view field);
    /// Unfolded.
    CVrml97Place GetNode(CVrml97Place place, std::string_view field);
    GetVrmlReals GetReals(CVrml97Place place) {
        return [this, place](std::string_view field) { return std::span(Get(place, field).reals); };
    }

private:
    struct File {
        enum { READING, READ, UNUSABLE } state = READING;
        CVrml97Document document;
    };

    /// Moves the place to the node that gives the value.
    const CVrmlValue& Follow(CVrml97Place& place, std::string_view field);
    const CVrml97Document* LoadNamed(const CString& folder, std::string_view url);
    const CVrmlClass* FindPrototype(const CVrmlValue& urls);
    void WarnOfMissing(const CVrmlValue& urls);

    CVrmlScene& m_scene;
    std::map<std::string, File> m_files; // by their real paths
    std::set<CVrml97Scope> m_scopes;
    int m_depth = 0;
};
