/*
 * Parses VRML 97 by recursive descent, with prototypes, routes and nodes allowed wherever
 * statements stand. Names are looked up through a chain of scopes: ReadPrototype opens one for its
 * body, and m_scope points to the innermost. Nodes and classes are stored in the document and
 * refer to each other by pointer. Fields that a class doesn't know are skipped token by token
 * rather than refused. On the way, routes and strings are examined for signs that a script makes
 * shapes, which is noted on the prototype or the document.
 */
#include "formats/formatpack/vrml/syntax/Vrml97Parser.h"

#include "formats/formatpack/vrml/syntax/VrmlClasses.h"
#include "formats/formatpack/vrml/syntax/VrmlFields.h"

#include <utility>

namespace {

/// Whether an event from one node to another brings shapes that a script has made.
bool BringsShapes(const CVrmlNode& from, const CVrmlNode& to, std::string_view event) {
    constexpr std::string_view kSetting = "set_";
    constexpr std::string_view kNodes[] = {"addChildren", "children", "choice", "coord", "geometry", "level"};
    // Makes "set_children" count as "children".
    if (event.starts_with(kSetting)) event.remove_prefix(kSetting.size());
    // A prototype may have a script inside, so events from one are judged like those from a
    // script.
    if (std::ranges::count(kNodes, event) > 0) return from.Is("Script") || from.nodeClass->isPrototype;
    if (!from.Is("Script")) return false; // but perhaps the interpolator of a prototype
    // Points that are given in the file, or through a parameter of the prototype, are taken to be
    // moved by the script, not made by it. New indices count in either case.
    const CVrmlValue& points = to.Get("point");
    const bool onlyMoves = !points.reals.empty() || points.parameter;
    return event == "coordIndex" || (event == "point" && to.Is("Coordinate") && !onlyMoves);
}

/// The file, or the body of a prototype. Names of nodes count only in their own scope, prototypes also further in.
struct Scope {
    // Followed for classes only; nodes are looked up in the innermost scope alone.
    const Scope* outer = nullptr;
    // Null for the file, and also while the interface of a prototype is being read.
    CVrmlClass* prototype = nullptr; // whose body it is
    CVrmlReferences nodes{};
    std::map<std::string, const CVrmlClass*, std::less<>> classes{};
};

class CParser {
public:
    CParser(CVrmlTokenizer& text, CVrml97Document& document, const FindVrmlPrototype& findPrototype, int& depth)
        : m_text(text), m_document(document), m_findPrototype(findPrototype), m_depth(depth) {}

    /// Up to the first place where no word stands.
    void ReadStatements(std::vector<const CVrmlNode*>& nodes);

private:
    /// False when none stands here.
    bool ReadPrototypeOrRoute();
    void ReadPrototype();
    void ReadExternalPrototype();
    CVrmlClass& ReadInterface(std::string_view keyword, bool withValues);
    void ReadRoute();
    /// The name of the event; `node` becomes null when there is none of that name.
    std::string ReadEvent(std::string_view keyword, const CVrmlNode*& node);

    /// Null for "NULL".
    const CVrmlNode* ReadNode();
    const CVrmlNode* ReadDefinition(std::string_view className, const std::string& name);
    const CVrmlClass& GetClass(std::string_view name);
    void ReadField(CVrmlNode& node, const CVrmlField& field, std::string_view name);
    CVrmlValue ReadValue(const CVrmlField& field, std::string_view name);
    // Sets the flag of the innermost prototype, or that of the document outside of any.
    void NoteScriptedShapes() {
        (m_scope->prototype ? m_scope->prototype->hasScriptedShapes : m_document.hasScriptedShapes) = true;
    }
    /// One piece of what follows an unknown field's name.
    void SkipToken();

    CVrmlTokenizer& m_text;
    CVrml97Document& m_document;
    // Only a reference, so the function must outlive the parser.
    const FindVrmlPrototype& m_findPrototype;
    // The caller's counter, so levels add up across parsers that share it.
    int& m_depth;
    Scope m_fileScope;
    Scope* m_scope = &m_fileScope;
    std::map<std::string_view, const CVrmlClass*> m_unknownClasses;
};

// Goes on after a NULL, which adds no node. It stops at a bracket, a brace or whatever else is no
// word, and leaves it to the caller to check that.
void CParser::ReadStatements(std::vector<const CVrmlNode*>& nodes) {
    while (!m_text.PeekWord().empty()) {
        if (ReadPrototypeOrRoute()) continue;
        if (const CVrmlNode* node = ReadNode()) nodes.push_back(node);
    }
}

bool CParser::ReadPrototypeOrRoute() {
    if (m_text.TakeWord("PROTO")) {
        ReadPrototype();
    } else if (m_text.TakeWord("EXTERNPROTO")) {
        ReadExternalPrototype();
    } else if (m_text.TakeWord("ROUTE")) {
        ReadRoute();
    } else {
        return false;
    }
    return true;
}

// Routes are not stored. They are read to get past them and to notice shapes that scripts bring.
void CParser::ReadRoute() {
    const CVrmlNode *from, *to;
    ReadEvent("ROUTE", from);
    if (!m_text.TakeWord("TO")) m_text.Fail(VRML_EXPECTED, "TO", m_text.ShowNextCharacter());
    const std::string event = ReadEvent("TO", to);
    if (from && to && BringsShapes(*from, *to, event)) NoteScriptedShapes();
}

std::string CParser::ReadEvent(std::string_view keyword, const CVrmlNode*& node) {
    // A name that isn't defined in this scope is no error: the node is null, and ReadRoute passes
    // over the route.
    node = GetValueOr(m_scope->nodes, m_text.ReadName(keyword), nullptr);
    m_text.Expect('.');
    return m_text.ReadName(keyword);
}

// Reads the name and the declarations in brackets into a new class. For an external prototype the
// fields have no initial values, so withValues is false there.
CVrmlClass& CParser::ReadInterface(std::string_view keyword, bool withValues) {
    CVrmlClass& prototype = m_document.classes.emplace_back(CVrmlClass{m_text.ReadName(keyword)});
    prototype.isPrototype = true;
    m_text.Expect('[');
    while (!m_text.Take(']')) {
        const std::string_view access = m_text.ReadWord();
        const CVrmlType* type = CVrmlType::Find(m_text.ReadWord());
        const std::string_view name = m_text.ReadWord();
        const bool isField = access == "field" || access == "exposedField";
        if ((!isField && access != "eventIn" && access != "eventOut") || !type || !(type->versions & VRML_97) ||
            name.empty())
            m_text.Fail(VRML_BAD_DECLARATIONS);
        // Events are declared too, but with a null type, by which ReadDefinition and ReadField
        // tell them from fields.
        CVrmlField field{isField ? type : nullptr};
        // For a PROTO the inner scope is already in place, so nodes named in an initial value
        // belong to the prototype. Its `prototype` is not set yet, so an IS in there fails.
        if (isField && withValues) field.initial = ReadValue(field, name);
        prototype.fields.emplace(name, std::move(field));
    }
    return prototype;
}

// Reads interface and body in a scope of their own, then returns to the outer one and registers
// the class there.
void CParser::ReadPrototype() {
    const CVrmlLevel level(m_depth);
    Scope inner{m_scope};
    Scope* const outer = std::exchange(m_scope, &inner);
    CVrmlClass& prototype = ReadInterface("PROTO", true);
    // From here on, IS can find the parameters, and GetClass can see that this prototype is still
    // open.
    inner.prototype = &prototype;
    std::vector<const CVrmlNode*> nodes;
    m_text.Expect('{');
    ReadStatements(nodes);
    m_text.Expect('}');
    // The first node is what the prototype stands for. Others are read and stay in the document,
    // but the class doesn't point to them.
    if (!nodes.empty()) prototype.body = nodes.front();
    m_scope = outer;
    // Not before the body has been read, so a prototype cannot contain itself.
    m_scope->classes[prototype.name] = &prototype;
    // Prototypes nested in another one are left out of this list.
    if (m_scope == &m_fileScope) m_document.prototypes.push_back(&prototype);
}

void CParser::ReadExternalPrototype() {
    const CVrmlLevel level(m_depth);
    const CVrmlClass& declared = ReadInterface("EXTERNPROTO", false);
    // The addresses are read like an ordinary field of strings, which also gives them the folder
    // of this document.
    const CVrmlClass* found = m_findPrototype(ReadValue({CVrmlType::Find("MFString")}, declared.name));
    // If nothing is found, the declared interface takes its place. It has no body, but nodes of
    // the class can still be read.
    m_scope->classes[declared.name] = found ? found : &declared;
}

const CVrmlNode* CParser::ReadNode() {
    if (m_text.TakeWord("NULL")) return nullptr;
    if (m_text.TakeWord("USE")) return ReadVrmlReference(m_text, m_scope->nodes);
    const std::string name = m_text.TakeWord("DEF") ? m_text.ReadName("DEF") : std::string();
    const std::string_view className = m_text.ReadWord();
    if (className.empty()) m_text.Fail(VRML_INVALID_DEFINITION, FromNarrowText(name));
    return ReadDefinition(className, name);
}

// Searches from the innermost scope outwards and then among the built-in classes, so a prototype
// can hide a built-in class of the same name.
const CVrmlClass& CParser::GetClass(std::string_view name) {
    bool isOpenPrototype = false;
    for (const Scope* scope = m_scope; scope; scope = scope->outer) {
        if (const CVrmlClass* found = GetValueOr(scope->classes, name, nullptr)) return *found;
        isOpenPrototype |= scope->prototype && scope->prototype->name == name;
    }
    if (const CVrmlClass* builtIn = FindVrmlClass(name, VRML_97)) return *builtIn;
    // Checked after the built-in classes, because a prototype named "Box" may well use the real
    // Box in its body. For other names this would be a prototype within itself.
    if (isOpenPrototype) m_text.Fail(VRML_CYCLE, FromNarrowText(name));
    // Nodes of the same unknown name share one class, made when the first of them is met.
    const CVrmlClass*& unknown = m_unknownClasses[name];
    if (!unknown) unknown = &m_document.classes.emplace_back(CVrmlClass{std::string(name)});
    return *unknown;
}

// Reads what is in the braces: fields, with prototypes and routes between them. Unknown fields
// have no type to read them by, so their values are skipped up to the next word that names a field
// with a type.
const CVrmlNode* CParser::ReadDefinition(std::string_view className, const std::string& name) {
    const CVrmlLevel level(m_depth);
    CVrmlNode& node = m_document.nodes.emplace_back(CVrmlNode{&GetClass(className), name});
    // Registered before its contents are read, so routes inside can already name it. If a name is
    // given twice, the later node counts from then on.
    if (!name.empty()) m_scope->nodes[name] = &node;
    m_text.Expect('{');
    for (bool isSkipping = false; !m_text.IsAtEnd() && !m_text.IsAt('}');) {
        if (ReadPrototypeOrRoute()) continue;
        const std::string_view word = m_text.PeekWord();
        // Something other than a word is fine within a skipped value, but not where a field should
        // begin; the Expect below then fails.
        if (word.empty() && !isSkipping) break;
        const CVrmlField* field = node.nodeClass->FindField(word);
        // For an unknown `foo` in "foo 1 2 size 3", the word and both numbers are skipped one at a
        // time, and `size`, if the class has it, ends the skipping. Events of prototypes have no
        // type and are skipped as well.
        isSkipping = !field || !field->type;
        if (isSkipping)
            SkipToken();
        else
            ReadField(node, *field, m_text.ReadWord());
    }
    m_text.Expect('}');
    node.isComplete = true;
    return &node;
}

void CParser::ReadField(CVrmlNode& node, const CVrmlField& field, std::string_view name) {
    if (!m_text.TakeWord("IS")) {
        // Read into a variable first, so a failure leaves no empty entry for the field.
        CVrmlValue value = ReadValue(field, name);
        node.values[&field] = std::move(value);
        return;
    }
    // IS ties the field to a parameter of the prototype whose body this is. Outside of a body
    // there is none, and the name is refused.
    const std::string parameterName = m_text.ReadName("IS");
    const CVrmlField* parameter = m_scope->prototype ? m_scope->prototype->FindField(parameterName) : nullptr;
    if (!parameter) m_text.Fail(VRML_UNKNOWN_FIELD, FromNarrowText(parameterName));
    if (!parameter->type) return; // an event brings no value
    if (parameter->type != field.type) m_text.Fail(VRML_BAD_FIELD, FromNarrowText(name));
    // Only the link is kept, not the initial value, since nodes of the prototype may set the
    // parameter differently.
    node.values[&field].parameter = parameter;
}

// Values that aren't nodes go to the common reader. A list of nodes in brackets may hold whatever
// statements may, while a single node needs no brackets, even for a list; NULL leaves the value
// without nodes.
CVrmlValue CParser::ReadValue(const CVrmlField& field, std::string_view name) {
    CVrmlValue value;
    if (field.type->kind != CVrmlType::NODE) {
        value = ReadVrmlValue(m_text, field, name);
    } else if (field.type->IsList() && m_text.Take('[')) {
        ReadStatements(value.nodes);
        m_text.Expect(']');
    } else if (m_text.PeekWord().empty()) {
        m_text.Fail(VRML_BAD_FIELD, FromNarrowText(name));
    } else if (const CVrmlNode* node = ReadNode()) {
        value.nodes.push_back(node);
    }
    // Points into the document, which therefore has to outlive the value.
    value.folder = &m_document.folder;
    return value;
}

void CParser::SkipToken() {
    // Read as a proper node, so that later routes and USE can find its name.
    if (m_text.PeekWord() == "DEF") {
        ReadNode();
    } else if (const std::string_view word = m_text.ReadWord(); word == "USE" || word == "IS") {
        m_text.ReadName(word); // a script may well name a node that contains it
    } else if (!word.empty()) {
        // A word before a brace is a node's class. Reading the whole node keeps its closing brace
        // from being taken for that of the node around it.
        if (m_text.IsAt('{')) ReadDefinition(word, {});
    } else if (!m_text.Take('[') && !m_text.Take(']')) {
        float number;
        std::string string;
        // If it is neither a number nor a string, nothing can be skipped. ReadDefinition doesn't
        // call this at a "}", so Expect fails here and the loop can't stand still.
        if (!m_text.ReadNumber(number) && !m_text.ReadString(string)) m_text.Expect('}');
        if (string.find("createVrmlFrom") != string.npos) NoteScriptedShapes(); // a script's text
    }
}

}

// Reads straight into the document's roots, so those finished before an error remain. Whatever
// stops ReadStatements before the end of the text, such as a stray bracket, is reported.
void ParseVrml97(CVrmlTokenizer& text, CVrml97Document& document, const FindVrmlPrototype& findPrototype, int& depth) {
    CParser(text, document, findPrototype, depth).ReadStatements(document.roots);
    if (!text.IsAtEnd()) text.Fail(VRML_EXTRA_CHARACTERS, text.ShowNextCharacter());
}
