/*
 * Parses the older syntax by recursive descent, in which a node holds its fields first and then,
 * if it is a group, its child nodes. ReadNode stores nodes in the document and calls ReadFields
 * and ReadNodes for what is between the braces; these find their end by peeking at the next word.
 * Names given by DEF are kept for the whole text, so that USE can find them. Errors leave through
 * the tokenizer's Fail.
 */
#include "formats/formatpack/vrml/syntax/Vrml1Parser.h"

#include "formats/formatpack/vrml/syntax/VrmlClasses.h"
#include "formats/formatpack/vrml/syntax/VrmlFields.h"

namespace {

/// The name with "_" for what a name must not hold, and before what it must not begin with.
std::string MakeValidName(std::string name) {
    // The cast matters where char is signed: bytes above 127 would be negative and so count as
    // control characters.
    const auto isForbidden = [](char c) {
        return uint8_t(c) <= ' ' || std::string_view("+'\"\\{}\x7F").find(c) != std::string::npos;
    };
    // The name must not be empty. The "_" goes in before the replacement, so "3{a" becomes "_3_a"
    // and "+a" becomes "__a".
    if (name.front() != '_' && !IsAsciiLetter(name.front())) name.insert(0, 1, '_');
    std::ranges::replace_if(name, isForbidden, '_');
    return name;
}

class CParser {
public:
    CParser(CVrmlTokenizer& text, CVrmlDocument& document) : m_text(text), m_document(document) {}

    /// Up to the first place where none stands.
    void ReadNodes(std::vector<const CVrmlNode*>& nodes) {
        while (const CVrmlNode* node = ReadNode()) nodes.push_back(node);
    }

private:
    const CVrmlNode* ReadNode();
    /// What follows "fields". Without a class to give them to, they are only passed.
    void ReadDeclarations(CVrmlClass* nodeClass);
    void ReadFields(CVrmlNode& node);

    CVrmlTokenizer& m_text;
    CVrmlDocument& m_document;
    CVrmlReferences m_references;
    int m_depth = 0;
};

// Reads one node with all that is in it. The node goes into the document before its contents are
// read, and isComplete stays false until its closing brace, which tells a finished node from one
// that is still open or was broken off.
const CVrmlNode* CParser::ReadNode() {
    // NULL gives the same result as the lack of a word, so it also ends the list that ReadNodes is
    // reading.
    if (m_text.PeekWord().empty() || m_text.TakeWord("NULL")) return nullptr;
    if (m_text.TakeWord("USE")) return ReadVrmlReference(m_text, m_references);
    const CVrmlLevel level(m_depth);
    const std::string name = m_text.TakeWord("DEF") ? m_text.ReadName("DEF") : std::string();
    const std::string_view className = m_text.ReadWord();
    if (className.empty()) m_text.Fail(VRML_INVALID_DEFINITION, FromNarrowText(name));
    m_text.Expect('{');

    CVrmlNode& node = m_document.nodes.emplace_back(CVrmlNode{FindVrmlClass(className, VRML_1)});
    if (!name.empty()) {
        // The node gets the changed name, but is registered under the one in the text, as USE
        // spells it.
        node.name = MakeValidName(name);
        m_references[name] = &node;
    }
    // A class that isn't known may turn out to be a group, so its nodes may have children.
    const bool isGroup = !node.nodeClass || node.IsOneOf({"Group", "LOD", "Separator", "Switch", "TransformSeparator",
                                                          "WWWAnchor", "WWWInline"});
    if (!node.nodeClass) {
        // An unknown class can only be read if it declares its fields, since their types tell how
        // to read the values.
        if (!m_text.TakeWord("fields")) m_text.Fail(VRML_UNKNOWN_CLASS, className);
        CVrmlClass& declared = m_document.classes.emplace_back(CVrmlClass{std::string(className)});
        ReadDeclarations(&declared);
        node.nodeClass = &declared;
    } else if (!isGroup && m_text.TakeWord("fields")) {
        ReadDeclarations(nullptr);
    }
    ReadFields(node);
    if (isGroup)
        ReadNodes(node.children);
    else if (!m_text.PeekWord().empty())
        m_text.Fail(VRML_UNKNOWN_FIELD, m_text.PeekWord());
    m_text.Expect('}');
    node.isComplete = true;
    return &node;
}

// Expects pairs of type and name with commas between them; the comma before "]" may be there or
// not. Without a class an unknown type is let through, as no value will be read by it.
void CParser::ReadDeclarations(CVrmlClass* nodeClass) {
    if (!m_text.Take('[')) m_text.Fail(VRML_BAD_DECLARATIONS);
    while (!m_text.Take(']')) {
        const CVrmlType* type = CVrmlType::Find(m_text.ReadWord());
        const std::string_view name = m_text.ReadWord();
        const bool isKnown = type && type->versions & VRML_1;
        if ((nodeClass && !isKnown) || name.empty() || (!m_text.Take(',') && !m_text.IsAt(']')))
            m_text.Fail(VRML_BAD_DECLARATIONS);
        if (nodeClass) nodeClass->fields.emplace(name, CVrmlField{type});
    }
}

void CParser::ReadFields(CVrmlNode& node) {
    // The first word that names no field ends the loop. In a group it may begin a child; elsewhere
    // ReadNode reports it.
    while (const CVrmlField* field = node.nodeClass->FindField(m_text.PeekWord())) {
        const std::string_view name = m_text.ReadWord();
        if (m_text.Take('~')) continue; // behind a field or in its place: as if it were not given
        // Read even when a "~" follows and the value is dropped, since the text has to move past
        // it.
        CVrmlValue value = ReadVrmlValue(m_text, *field, name);
        if (!m_text.Take('~')) node.values[field] = std::move(value);
    }
}

}

// The roots are filled one by one, so those already read survive an error. ReadNodes stops without
// complaint at what is no node, hence the check for text left over.
void ParseVrml1(CVrmlTokenizer& text, CVrmlDocument& document) {
    CParser(text, document).ReadNodes(document.roots);
    if (!text.IsAtEnd()) text.Fail(VRML_EXTRA_CHARACTERS, text.ShowNextCharacter());
}
