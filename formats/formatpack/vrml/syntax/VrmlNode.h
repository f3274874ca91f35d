#pragma once

#include "formats/formatpack/vrml/syntax/VrmlTokenizer.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/containers/LargeArray.h"

#include <deque>
#include <map>

struct CVrmlField;
struct CVrmlNode;

struct CVrmlType {
    enum Kind { BOOL, INTEGER, UNSIGNED, REAL, STRING, ENUM, BIT_MASK, IMAGE, NODE };

    std::string_view name;
    Kind kind;
    unsigned versions; ///< in which a file may declare a field of this type
    int numbers = 1;   ///< in one value

    bool IsList() const { return name.front() == 'M'; }
    /// Null for an unknown name.
    static const CVrmlType* Find(std::string_view name);
};

/// What a field holds, in the list that suits its type. A single value is always whole.
struct CVrmlValue {
    CLargeArray<float> reals;
    CLargeArray<int32_t> integers;    ///< also truth values; of an image its width, height and components
    std::vector<std::string> strings; ///< also the names of an enumeration or a bit mask
    std::vector<const CVrmlNode*> nodes;
    const CVrmlField* parameter = nullptr; ///< in place of all these: the field of the prototype that it IS
    const CString* folder = nullptr;       ///< of the VRML97 file in which it stands
};

struct CVrmlField {
    const CVrmlType* type = nullptr; ///< null for an event of a prototype
    std::string_view names{};        ///< of an enumeration or a bit mask, each between blanks; empty: any
    CVrmlValue initial{};
};

/// A class of nodes: built in, declared by the file, or only known by its name.
struct CVrmlClass {
    std::string name;
    std::map<std::string, CVrmlField, std::less<>> fields{};
    bool isBuiltIn = false;
    bool isPrototype = false;
    const CVrmlNode* body = nullptr; ///< the first node of a prototype; null when it has none or was not found
    bool hasScriptedShapes = false;  ///< a script in that body makes some

    const CVrmlField* FindField(std::string_view fieldName) const { return FindValue(fields, fieldName); }
};

struct CVrmlNode {
    const CVrmlClass* nodeClass;
    std::string name{};
    std::map<const CVrmlField*, CVrmlValue> values{}; ///< those that the file gives
    std::vector<const CVrmlNode*> children{};         ///< of a VRML 1.0 group
    bool isComplete = false;                          ///< read to its closing brace

    bool Is(std::string_view className) const { return nodeClass->name == className; }
    bool IsOneOf(std::initializer_list<std::string_view> classNames) const;
    const CVrmlValue& Get(const CVrmlField& field) const;
    /// Empty when the class has no such field.
    const CVrmlValue& Get(std::string_view fieldName) const;
};

/// The nodes and the declared classes of one file, which point at each other.
struct CVrmlDocument {
    std::deque<CVrmlNode> nodes;
    std::deque<CVrmlClass> classes;
    std::vector<const CVrmlNode*> roots;
};

/// Counts one level of nesting while it lives. Throws where the stack would be in danger, or the user has cancelled.
class CVrmlLevel {
public:
    explicit CVrmlLevel(int& depth);
    CVrmlLevel(const CVrmlLevel&) = delete;
    ~CVrmlLevel() { m_depth--; }

private:
    int& m_depth;
};
