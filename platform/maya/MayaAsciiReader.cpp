/*
 * Reads a Maya ASCII scene statement by statement and passes what it finds to a CMayaLoader. Read
 * takes each statement's first word as the command, and ReadCommand either gathers the short
 * argument list or, for setAttr, lets SetAttribute take the words one at a time. State carries
 * over between statements: createNode and select set the node that later ".attribute" plugs belong
 * to, and currentUnit sets the units for what follows. Edits to references go through the same
 * path, as small setAttr statements of their own.
 */
#include "platform/core/Lookup.h"
#include "platform/core/Words.h"
#include "platform/maya/MayaFile.h"
#include "platform/maya/MayaSurfaces.h"
#include "platform/maya/MayaTokens.h"

#include <numbers>

namespace {

using Names = std::initializer_list<std::string_view>;

bool IsOneOf(std::string_view word, Names names) { return std::ranges::find(names, word) != names.end(); }

/// The rest of a short statement.
struct Arguments {
    /// The value of the first of these flags that is there.
    std::string Get(Names names) const {
        // The order of the names given decides, not that of the file. The result is also empty for
        // a flag that is there without a value, so use Has to test for presence.
        for (const std::string_view name : names)
            if (const std::string* value = FindValue(flags, name)) return *value;
        return {};
    }
    bool Has(Names names) const {
        return std::ranges::any_of(names, [&](std::string_view name) { return flags.contains(name); });
    }

    CMayaNode::ByName<std::string> flags;
    std::vector<std::string> words;
};

/// Centimetres or radians.
double GetUnit(std::string_view name, double unknown) {
    constexpr double kDegree = std::numbers::pi / 180;
    constexpr struct {
        std::string_view brief, full;
        double size;
    } kUnits[] = {{"mm", "millimeter", 0.1},  {"cm", "centimeter", 1}, {"m", "meter", 100},   {"km", "kilometer", 1e5},
                  {"in", "inch", 2.54},       {"ft", "foot", 30.48},   {"yd", "yard", 91.44}, {"mi", "mile", 160934.4},
                  {"deg", "degree", kDegree}, {"rad", "radian", 1}};
    for (const auto& unit : kUnits)
        if (name == unit.brief || name == unit.full) return unit.size;
    // Callers pass the unit in force as `unknown`, so a currentUnit without one of its flags, or
    // with a name that is not in the table, leaves that unit as it was.
    return unknown;
}

/// "f[3]", "e[3:7]" or "vtx[*]"; other components are of no use here.
void AddComponents(std::string_view text, CMayaAttribute& attribute) {
    // Without a bracket the whole text becomes the kind, which the comparison of sizes below then
    // rejects.
    const std::string_view kind = text.substr(0, text.find('['));
    std::vector<MayaRange>* const ranges = kind == "f"     ? &attribute.faces
                                           : kind == "e"   ? &attribute.edges
                                           : kind == "vtx" ? &attribute.points
                                                           : nullptr;
    if (!ranges || kind.size() == text.size()) return;
    const char *const first = text.data() + kind.size() + 1, *const end = text.data() + text.size();
    // Starts as everything, which "vtx[*]" keeps because no number is found. "f[3]" narrows it to
    // 3 to 3, and "e[3:7]" to 3 to 7; both ends are included.
    MayaRange range{0, INT32_MAX};
    const char* const behind = ParseNumber(first, end, range.first);
    // The test against the end comes first, since a text that stops after the number has no
    // character there to look at.
    if (behind != end && *behind == ':')
        ParseNumber(behind + 1, end, range.second);
    else if (behind != first)
        range.second = range.first;
    ranges->push_back(range);
}

class CAsciiReader {
public:
    CAsciiReader(std::string_view text, CMayaLoader& loader) : m_in(text), m_loader(loader) {}
    void Read();

private:
    Arguments ReadArguments(Names flagsWithValue);
    void ReadCommand(const std::string& command);
    /// The plug may also be the first word that is still to come.
    void SetAttribute(std::string plug = {});
    void ReadReferenceEdits();
    bool ReadReferenceEdit();
    void ReadValues(CMayaAttribute& attribute);
    void ReadFaces(CMayaMesh& mesh);
    void ReadIds(std::vector<int>& ids, size_t first, size_t count);
    bool ReadInt(int& value);

    CMayaTokens m_in;
    CMayaLoader& m_loader;
    CMayaNode* m_current = nullptr; // that ".attribute" belongs to
    // What the current statement touched. The commands fill it in, and Read hands it to the loader
    // once the statement is complete.
    CMayaFile::Statement m_statement{};
};

void CAsciiReader::Read() {
    // Angles count as degrees until a currentUnit says otherwise.
    m_loader.angleUnit = GetUnit("degree", 1);
    while (m_in.NextStatement()) {
        // Most commands set only some of the fields or none, so the rest must not remain from the
        // statement before.
        m_statement = {};
        ReadCommand(std::string(m_in.Get()));
        // A statement without a proper end is noted and not added, and reading stops there. What
        // its command has already done in the loader stays.
        if (!m_in.Finish()) return m_loader.NoteCutShort();
        m_statement.end = m_in.GetPosition();
        m_loader.AddStatement(std::move(m_statement));
    }
}

// Only the flags listed take the next word as their value; any other flag is stored with an empty
// one, and the word behind it counts as a plain word. For createNode, transform -n "a" -p "b"
// gives one word and two flags. A repeated flag keeps its last value.
Arguments CAsciiReader::ReadArguments(Names flagsWithValue) {
    Arguments arguments;
    while (m_in.Next()) {
        std::string word(m_in.Get());
        if (!m_in.IsFlag())
            arguments.words.push_back(std::move(word));
        else
            arguments.flags[word] = IsOneOf(word, flagsWithValue) && m_in.Next() ? m_in.Get() : "";
    }
    return arguments;
}

// Commands that are not named here do nothing, and Read then finishes their statement. The same
// goes for arguments that a branch leaves unread.
void CAsciiReader::ReadCommand(const std::string& command) {
    // Does not go through ReadArguments, so that long runs of values are not first gathered as
    // strings.
    if (command == "setAttr") return SetAttribute();
    if (IsOneOf(command, {"addAttr", "rename", "lockNode"})) {
        m_statement.node = m_current;
    } else if (command == "createNode") {
        const Arguments all = ReadArguments({"-n", "-name", "-p", "-parent"});
        if (all.words.empty()) return;
        // The new node becomes the current one, which the setAttr statements behind it rely on.
        m_current = &m_loader.CreateNode(all.words[0], all.Get({"-n", "-name"}), all.Get({"-p", "-parent"}));
        m_statement.node = m_current;
    } else if (command == "connectAttr") {
        const Arguments all = ReadArguments({"-l", "-lock"});
        if (all.words.size() == 2)
            m_statement.connection = m_loader.Connect(all.words[0], all.words[1], all.Has({"-na", "-nextAvailable"}));
    } else if (command == "select") {
        const Arguments all = ReadArguments({});
        // In "select -ne :time1" the flag is not listed as having a value, so the name remains a
        // plain word. Without a name there is no current node, and later ".attribute" plugs are
        // ignored.
        m_current = all.words.empty() ? nullptr : m_loader.Find(all.words[0]).GetNode();
    } else if (command == "parent") {
        const Arguments all = ReadArguments({});
        // The last word is the parent and all before it are children: "parent a b c" puts a and b
        // under c.
        for (size_t i = 0; i + 1 < all.words.size(); i++)
            m_loader.AddParent(all.words[i], all.words.back(), !all.Has({"-add", "-addObject"}));
    } else if (command == "currentUnit") {
        const Arguments all = ReadArguments({"-l", "-linear", "-a", "-angle", "-t", "-time"});
        m_loader.lengthUnit = GetUnit(all.Get({"-l", "-linear"}), m_loader.lengthUnit);
        m_loader.angleUnit = GetUnit(all.Get({"-a", "-angle"}), m_loader.angleUnit);
    } else if (command == "file") {
        const Arguments all = ReadArguments({"-ns", "-rpr", "-rfn", "-op", "-typ", "-dr", "-rdi", "-shd"});
        // Only -r loads a file. The prefix for its names is built from either flag: -ns "arm"
        // gives "arm:", -rpr "arm" gives "arm_".
        if (all.Has({"-r", "-reference"}) && !all.words.empty())
            m_loader.LoadReference(all.words.back(), all.Get({"-ns", "-rpr"}) + (all.Has({"-rpr"}) ? '_' : ':'));
    } else if (command == "curve") {
        // The curve becomes no node, so attributes set behind it must not land in the node that
        // was current before.
        m_current = nullptr;
        m_loader.GetGraph().NoteLoss(MayaLoss::curve, ReadArguments({"-n"}).Get({"-n"}));
    }
}

// Handles one setAttr in three steps: find the plug and the first word of the value, find the
// node, then read the value by its type. A plug without a dot, or one whose node is not found,
// ends it early.
void CAsciiReader::SetAttribute(std::string plug) {
    std::string type;
    bool hasValue = false;
    while (!hasValue && m_in.Next()) {
        if (!m_in.IsFlag()) {
            // The first plain word is the plug unless the caller gave one; the next starts the
            // value. The loop stops on that word without going past it, and the value readers
            // begin with it.
            hasValue = !plug.empty();
            if (!hasValue) plug = m_in.Get();
        } else if (IsOneOf(m_in.Get(), {"-type", "-typ"})) {
            if (m_in.Next()) type = m_in.Get();
        } else if (!IsOneOf(m_in.Get(), {"-av", "-alteredValue", "-c", "-clamp"})) {
            m_in.Next(); // the flag's value
        }
    }
    const size_t dot = plug.find('.');
    if (dot == plug.npos) return;
    CMayaNode* const node = dot == 0 ? m_current : m_loader.Find(plug.substr(0, dot)).GetNode();
    if (!node) return;
    // Only the short form ties the statement to its node; a plug that names its node does not.
    if (dot == 0) m_statement.node = node;
    plug = m_loader.GetPlug({}, plug.substr(dot + 1));
    // For example -s 8 ".vt", which announces a size. The size itself is dropped, and just the
    // attribute's name, without an index, is noted.
    if (!hasValue) { // only a size or flags
        m_statement.attribute = plug.substr(0, plug.find('['));
        return;
    }

    CMayaAttribute& attribute = node->Store(plug, &m_statement.attribute);
    // Faces go into the node's mesh and not into the attribute's numbers. Maya splits long face
    // lists over several statements, so the mesh is made once and later ones append to it.
    if (node->type == "mesh" && m_statement.attribute == "fc") {
        if (!node->mesh) node->mesh = std::make_unique<CMayaMesh>();
        return ReadFaces(*node->mesh);
    }
    // The type must be set before ReadValues, which decides by it how to take strings.
    attribute.type = type;
    if (type == "dataReferenceEdits") return ReadReferenceEdits();
    ReadValues(attribute);

    // A node that comes from a reference has the units of its own file.
    const std::string_view name = m_statement.attribute;
    // Cuts the axis off, so that "tx" and "t" both give "t" and "rax" gives "ra". For a name made
    // only of these letters the search finds nothing, and adding 1 wraps to 0, which leaves an
    // empty name.
    const std::string_view vector = name.substr(0, std::min(name.find_last_not_of("xyz") + 1, name.size()));
    // A scene in metres (100) that sets tx to 2 on a node from a file in centimetres (1) stores 2
    // * 100 / 1 = 200.
    const double factor = IsOneOf(vector, {"t", "rp", "rpt", "sp", "spt"}) ? m_loader.lengthUnit / node->lengthUnit
                          : IsOneOf(vector, {"r", "ra", "jo"})             ? m_loader.angleUnit / node->angleUnit
                                                                           : 1;
    if (factor != 1)
        for (double& number : attribute.runs.back().numbers) number *= factor;
}

/// What the scene changed in files that it refers to: the name of the reference, then for it and for each of those
/// nested in it a name, a count and so many edits.
void CAsciiReader::ReadReferenceEdits() {
    const std::string reference(m_in.Get());
    while (m_in.Next() && m_in.IsString()) {
        int count = 0;
        if (!ReadInt(count)) break;
        // One edit that cannot be read makes the position of all later ones uncertain, so the rest
        // is given up and noted once as a loss for this reference.
        for (; count > 0; count--)
            if (!ReadReferenceEdit()) return m_loader.GetGraph().NoteLoss(MayaLoss::referenceEdits, reference);
    }
}

/// False when the edit is of an unknown kind: what follows cannot be told apart then.
bool CAsciiReader::ReadReferenceEdit() {
    // The values are the numbers in the file. Kind 4 is missing here and counts as unknown.
    enum Kind { kParent, kAddAttribute, kSetAttribute, kDisconnect, kConnect = 5 };
    enum Link { kBothInReference = 0, kDrives = 3, kIsDriven = 4 };
    // The link is read for connections only. At -1 it matches none of the links, so the tests on
    // it below do not catch other kinds.
    int kind = -1, link = -1;
    if (!ReadInt(kind) || (kind == kConnect && !ReadInt(link))) return false;
    const bool isKnown =
        (kind >= kParent && kind <= kDisconnect) || link == kBothInReference || link == kDrives || link == kIsDriven;
    // The number of words depends on the kind: six for a connection with both ends in the
    // reference, four for other connections and for added attributes, three for the rest. It must
    // be exact, or the next edit would start at the wrong word.
    const size_t size = link == kBothInReference ? 6 : kind == kAddAttribute || kind == kConnect ? 4 : 3;
    std::vector<std::string> words;
    while (isKnown && words.size() < size && m_in.Next()) words.emplace_back(m_in.Get());
    if (!isKnown || words.size() < size) return false;

    // An added attribute has no case: its words are read just to get past them.
    switch (kind) {
    case kParent: m_loader.AddParent(words[0], words[1], true); break;
    case kSetAttribute: {
        // The third word holds the arguments of a setAttr, flags and type included, so it is read
        // as a statement by a reader of its own. As the plug is passed in, the first plain word
        // counts as value. That reader's record of the statement is not added to the loader.
        const std::string statement = "setAttr " + words[2] + ';';
        CAsciiReader value(statement, m_loader);
        if (value.m_in.NextStatement()) value.SetAttribute(words[0] + '.' + words[1]);
        break;
    }
    case kDisconnect: m_loader.Disconnect(words[0], words[1]); break;
    case kConnect:
        // No connection is made here. Each end inside the reference is paired with its place
        // holder: words 1 and 3 and words 2 and 4 when both are inside, otherwise words 1 and 2.
        m_loader.SetPlaceHolder(words[link == kBothInReference ? 3 : 2], words[1]);
        if (link == kBothInReference) m_loader.SetPlaceHolder(words[4], words[2]);
    }
    return true;
}

// Starts with the word the reader stands on, which SetAttribute has left at the start of the
// value.
void CAsciiReader::ReadValues(CMayaAttribute& attribute) {
    std::vector<double>& numbers = attribute.runs.back().numbers;
    // A later setAttr replaces the components of an earlier one instead of adding to them.
    for (auto* const ranges : {&attribute.faces, &attribute.edges, &attribute.points}) ranges->clear();
    do {
        const std::string_view word = m_in.Get();
        double number = 0;
        if (m_in.IsString() && attribute.type == "componentList") {
            AddComponents(word, attribute);
        } else if (m_in.IsString() || (attribute.type == "nurbsSurface" && word.ends_with(kMayaTrimmed))) {
            attribute.text = word;
        } else {
            // A word that is no number still takes a place, as 1 for "yes", "on" or "true" and 0
            // otherwise, so that the values behind it keep their positions.
            if (!ParseLeadingNumber(word, number)) number = IsOneOf(word, {"yes", "on", "true"});
            numbers.push_back(number);
        }
    } while (m_in.Next());
}

// Moves on before it reads, so the reader must stand on the word before the number. False at the
// end of the statement or when the word is no number.
bool CAsciiReader::ReadInt(int& value) { return m_in.Next() && ParseLeadingNumber(m_in.Get(), value); }

void CAsciiReader::ReadIds(std::vector<int>& ids, size_t first, size_t count) {
    // The list grows only as far as needed, and corners without a value, including those of
    // earlier faces that had none in this set, hold -1. The budget is charged before the memory is
    // taken and for the growth alone: from 4 ids to 8 it spends 1.
    if (ids.size() < first + count) {
        m_loader.GetGraph().budget.Spend((first + count - ids.size()) / 4);
        ids.resize(first + count, -1);
    }
    for (size_t i = 0; i < count && ReadInt(ids[first + i]);) i++;
}

// Each part is a kind, for some kinds a set number, then a count and so many numbers. Failing
// leaves the remaining words to Read, which finishes the statement.
void CAsciiReader::ReadFaces(CMayaMesh& mesh) {
    // An edge that no mesh has makes the whole of this one count as damaged.
    const auto fail = [&] { mesh.cornerEdges.push_back(INT32_MAX); };
    do {
        const std::string kind(m_in.Get());
        const bool hasSet = kind == "mu" || kind == "mc";
        int set = 0, count = 0;
        if ((hasSet && !ReadInt(set)) || !ReadInt(count) || count < 0 || set < 0) return fail();
        // Taken before any edge is added, so for a face or a hole this is where its corners start.
        const uint32_t corners = uint32_t(mesh.GetCornerCount());
        // Holes and values belong to the last face, so one must have come before.
        if (kind != "f" && mesh.faceStarts.empty()) return fail();
        if (kind == "f" || kind == "h") {
            if (count == 0) return fail();
            (kind == "f" ? mesh.faceStarts : mesh.holeStarts).push_back(corners);
            for (int edge = 0; count-- > 0; mesh.cornerEdges.push_back(edge))
                if (!ReadInt(edge)) return fail();
            // In a do loop this still runs the condition, which moves on to the next kind.
            continue;
        }
        // Values are those of the whole face so far, or of its last loop.
        const uint32_t face = mesh.faceStarts.back();
        // The last hole may belong to an earlier face, in which case its start lies before this
        // face and the face itself is the last loop.
        const uint32_t loop = mesh.holeStarts.empty() ? face : std::max(face, mesh.holeStarts.back());
        // Take a face of 4 corners from 0 with a hole of 3: there are 7 corners and the last loop
        // starts at 4. A "mu" with 3 values fits that loop and starts at 4, while one with 7 is
        // too long for it and starts at 0.
        const uint32_t first = kind == "mf" || uint32_t(count) > corners - loop ? face : loop;
        if (uint32_t(count) > corners - first) return fail();
        const bool isUV = IsOneOf(kind, {"mu", "mf", "mh"});
        ReadIds(isUV ? mesh.uvSets[set].ids : mesh.colorSets[set].ids, first, size_t(count));
    } while (m_in.Next());
}

}

void ReadMayaAscii(std::string_view text, CMayaLoader& loader) { CAsciiReader(text, loader).Read(); }
