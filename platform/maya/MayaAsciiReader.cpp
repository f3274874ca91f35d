#include "platform/core/Words.h"
#include "platform/maya/MayaFile.h"
#include "platform/maya/MayaTokens.h"

#include <numbers>

namespace {

using Names = std::initializer_list<std::string_view>;

bool IsOneOf(std::string_view word, Names names) { return std::ranges::find(names, word) != names.end(); }

/// The rest of a short statement.
struct Arguments {
    /// The value of the first of these flags that is there.
    std::string Get(Names names) const {
        for (const std::string_view name : names)
            if (const auto found = flags.find(name); found != flags.end()) return found->second;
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
    return unknown;
}

/// "f[3]", "f[3:7]" or "f[*]"; other components are of no use here.
void AddFaces(std::string_view text, std::vector<MayaFaceRange>& faces) {
    if (!text.starts_with("f[")) return;
    const char* const end = text.data() + text.size();
    MayaFaceRange range{0, INT32_MAX};
    const char* const behind = ParseNumber(text.data() + 2, end, range.first);
    if (behind != end && *behind == ':')
        ParseNumber(behind + 1, end, range.second);
    else if (behind != text.data() + 2)
        range.second = range.first;
    faces.push_back(range);
}

class CAsciiReader {
public:
    CAsciiReader(std::string_view text, CMayaLoader& loader) : m_in(text), m_loader(loader) {}
    void Read();

private:
    Arguments ReadArguments(Names flagsWithValue);
    void ReadCommand(const std::string& command);
    void SetAttribute();
    void ReadValues(CMayaAttribute& attribute);
    void ReadFaces(CMayaMesh& mesh);
    void ReadIds(std::vector<int>& ids, size_t first, size_t count);
    bool ReadInt(int& value);

    CMayaTokens m_in;
    CMayaLoader& m_loader;
    CMayaNode* m_current = nullptr; // that ".attribute" belongs to
    CMayaFile::Statement m_statement{};
};

void CAsciiReader::Read() {
    m_loader.angleUnit = GetUnit("degree", 1);
    while (m_in.NextStatement()) {
        m_statement = {};
        ReadCommand(std::string(m_in.Get()));
        if (!m_in.Finish()) return m_loader.NoteCutShort();
        m_statement.end = m_in.GetPosition();
        m_loader.AddStatement(std::move(m_statement));
    }
}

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

void CAsciiReader::ReadCommand(const std::string& command) {
    if (command == "setAttr") return SetAttribute();
    if (IsOneOf(command, {"addAttr", "rename", "lockNode"})) {
        m_statement.node = m_current;
    } else if (command == "createNode") {
        const Arguments all = ReadArguments({"-n", "-name", "-p", "-parent"});
        if (all.words.empty()) return;
        m_current = &m_loader.CreateNode(all.words[0], all.Get({"-n", "-name"}), all.Get({"-p", "-parent"}));
        m_statement.node = m_current;
    } else if (command == "connectAttr") {
        const Arguments all = ReadArguments({"-l", "-lock"});
        if (all.words.size() == 2)
            m_statement.connection = m_loader.Connect(all.words[0], all.words[1], all.Has({"-na", "-nextAvailable"}));
    } else if (command == "select") {
        const Arguments all = ReadArguments({});
        m_current = all.words.empty() ? nullptr : m_loader.Find(all.words[0]).GetNode();
    } else if (command == "parent") {
        const Arguments all = ReadArguments({});
        for (size_t i = 0; i + 1 < all.words.size(); i++)
            m_loader.AddParent(all.words[i], all.words.back(), !all.Has({"-add", "-addObject"}));
    } else if (command == "currentUnit") {
        const Arguments all = ReadArguments({"-l", "-linear", "-a", "-angle", "-t", "-time"});
        m_loader.lengthUnit = GetUnit(all.Get({"-l", "-linear"}), m_loader.lengthUnit);
        m_loader.angleUnit = GetUnit(all.Get({"-a", "-angle"}), m_loader.angleUnit);
    } else if (command == "file") {
        const Arguments all = ReadArguments({"-ns", "-rpr", "-rfn", "-op", "-typ", "-dr", "-rdi", "-shd"});
        if (all.Has({"-r", "-reference"}) && !all.words.empty())
            m_loader.LoadReference(all.words.back(), all.Get({"-ns", "-rpr"}) + (all.Has({"-rpr"}) ? '_' : ':'));
    } else if (command == "curve") {
        m_current = nullptr;
        m_loader.GetGraph().NoteLoss(MayaLoss::curve, ReadArguments({"-n"}).Get({"-n"}));
    }
}

void CAsciiReader::SetAttribute() {
    std::string plug, type;
    bool hasValue = false;
    while (!hasValue && m_in.Next()) {
        if (!m_in.IsFlag()) {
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
    if (dot == 0) m_statement.node = node;
    plug = m_loader.GetPlug({}, plug.substr(dot + 1));
    if (!hasValue) { // only a size or flags
        m_statement.attribute = plug.substr(0, plug.find('['));
        return;
    }

    CMayaAttribute& attribute = node->Store(plug, &m_statement.attribute);
    if (node->type == "mesh" && m_statement.attribute == "fc") {
        if (!node->mesh) node->mesh = std::make_unique<CMayaMesh>();
        return ReadFaces(*node->mesh);
    }
    attribute.type = type;
    ReadValues(attribute);
    const auto isCount = [](double number) { return number != 0; };
    if (type == "dataReferenceEdits" && std::ranges::any_of(attribute.runs.back().numbers, isCount))
        m_loader.GetGraph().NoteLoss(MayaLoss::referenceEdits, node->name);
}

void CAsciiReader::ReadValues(CMayaAttribute& attribute) {
    std::vector<double>& numbers = attribute.runs.back().numbers;
    attribute.faces.clear();
    do {
        const std::string_view word = m_in.Get();
        double number = 0;
        if (m_in.IsString() && attribute.type == "componentList") {
            AddFaces(word, attribute.faces);
        } else if (m_in.IsString()) {
            attribute.text = word;
        } else {
            if (!ParseLeadingNumber(word, number)) number = IsOneOf(word, {"yes", "on", "true"});
            numbers.push_back(number);
        }
    } while (m_in.Next());
}

bool CAsciiReader::ReadInt(int& value) { return m_in.Next() && ParseLeadingNumber(m_in.Get(), value); }

void CAsciiReader::ReadIds(std::vector<int>& ids, size_t first, size_t count) {
    if (ids.size() < first + count) {
        m_loader.GetGraph().budget.Spend((first + count - ids.size()) / 4);
        ids.resize(first + count, -1);
    }
    for (size_t i = 0; i < count && ReadInt(ids[first + i]);) i++;
}

void CAsciiReader::ReadFaces(CMayaMesh& mesh) {
    // An edge that no mesh has makes the whole of this one count as damaged.
    const auto fail = [&] { mesh.cornerEdges.push_back(INT32_MAX); };
    do {
        const std::string kind(m_in.Get());
        const bool hasSet = kind == "mu" || kind == "mc";
        int set = 0, count = 0;
        if ((hasSet && !ReadInt(set)) || !ReadInt(count) || count < 0 || set < 0) return fail();
        const uint32_t corners = uint32_t(mesh.GetCornerCount());
        if (kind != "f" && mesh.faceStarts.empty()) return fail();
        if (kind == "f" || kind == "h") {
            if (count == 0) return fail();
            (kind == "f" ? mesh.faceStarts : mesh.holeStarts).push_back(corners);
            for (int edge = 0; count-- > 0; mesh.cornerEdges.push_back(edge))
                if (!ReadInt(edge)) return fail();
            continue;
        }
        // Values are those of the whole face so far, or of its last loop.
        const uint32_t face = mesh.faceStarts.back();
        const uint32_t loop = mesh.holeStarts.empty() ? face : std::max(face, mesh.holeStarts.back());
        const uint32_t first = kind == "mf" || uint32_t(count) > corners - loop ? face : loop;
        if (uint32_t(count) > corners - first) return fail();
        const bool isUV = IsOneOf(kind, {"mu", "mf", "mh"});
        ReadIds(isUV ? mesh.uvSets[set].ids : mesh.colorSets[set].ids, first, size_t(count));
    } while (m_in.Next());
}

}

void ReadMayaAscii(std::string_view text, CMayaLoader& loader) { CAsciiReader(text, loader).Read(); }
