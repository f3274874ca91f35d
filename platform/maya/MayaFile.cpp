/*
 * Opens scene files and gives the text and the binary reader one set of operations on the graph.
 * The bytes are told apart by their first characters and loaded, and text is kept for saving. A
 * `CMayaLoader` translates the file's names into the graph's, adding the prefix of a reference and
 * shortening the names of attributes. A reference is read by a further loader that links back to
 * its referrer and shares the same graph and budget.
 */
#include "platform/maya/MayaFile.h"

#include "platform/core/Lookup.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace {

std::string ReadWhole(const CString& path) {
    CFile file(path, CFile::modeRead);
    std::string bytes(file.GetLength(), '\0');
    // If fewer bytes arrive than the length promised, the zeros behind them are cut off.
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    return bytes;
}

bool IsBinary(std::string_view bytes) { return bytes.starts_with("FOR4") || bytes.starts_with("FOR8"); }

/// Maya writes short names but for edits of references; other programs' scripts may use these long ones, too.
std::string GetShortName(std::string_view name) {
    // clang-format off
    static const std::unordered_map<std::string_view, std::string_view> kNames{
        {"translate", "t"}, {"rotate", "r"}, {"scale", "s"}, {"shear", "sh"}, {"rotatePivot", "rp"},
        {"rotatePivotTranslate", "rpt"}, {"scalePivot", "sp"}, {"scalePivotTranslate", "spt"}, {"rotateAxis", "ra"},
        {"rotateOrder", "ro"}, {"jointOrient", "jo"}, {"inheritsTransform", "it"}, {"offsetParentMatrix", "opm"},
        {"visibility", "v"}, {"intermediateObject", "io"},
        {"vrts", "vt"}, {"edge", "ed"}, {"face", "fc"}, {"normals", "n"}, {"pnts", "pt"},
        {"uvSet", "uvst"}, {"uvSetName", "uvsn"}, {"uvSetPoints", "uvsp"}, {"inMesh", "i"}, {"outMesh", "o"},
        {"instObjGroups", "iog"}, {"objectGroups", "og"}, {"objectGroupId", "gid"}, {"objectGrpCompList", "gcl"},
        {"dagSetMembers", "dsm"}, {"surfaceShader", "ss"}, {"outColor", "oc"}, {"color", "c"}, {"ambientColor", "ambc"},
        {"specularColor", "sc"}, {"transparency", "it"}, {"cosinePower", "cp"}, {"fileTextureName", "ftn"},
        {"uvCoord", "uv"}, {"placeHolderList", "phl"},
    };
    // clang-format on
    if (const std::string_view* found = FindValue(kNames, name)) return std::string(*found);
    // Tried after the whole name: "translateX" becomes "t" and "x", so "tx". Unknown names stay as
    // they are.
    if (name.ends_with('X') || name.ends_with('Y') || name.ends_with('Z'))
        if (const std::string_view* whole = FindValue(kNames, name.substr(0, name.size() - 1)))
            return std::string(*whole) + char(name.back() - 'X' + 'x');
    return std::string(name);
}

/// Where a scene finds the file that it refers to: at the stored path, beside itself, or in the project that it belongs
/// to, whose folder the stored path marks by a double slash.
fs::path FindReference(const fs::path& folder, const std::string& stored) {
    std::error_code ignored;
    // If the stored path is absolute, `/` drops the folder, so the first place is the stored path
    // itself.
    std::vector<fs::path> places{folder / stored, folder / fs::path(stored).filename()};
    // For "/old/proj//scenes/a.ma" and a scene in "/new/proj/scenes", this tries "scenes/a.ma"
    // below that folder, then below "/new/proj", and so on up to the root.
    if (const size_t mark = stored.rfind("//"); mark != stored.npos)
        for (fs::path above = folder; above.has_relative_path(); above = above.parent_path())
            places.push_back(above / stored.substr(mark + 2));
    for (const fs::path& place : places)
        if (fs::is_regular_file(place, ignored)) return place;
    // Nothing was found; the caller notices when it resolves this path.
    return places[1];
}

}

void CMayaFile::Open(const CString& path) {
    std::error_code ignored;
    // The path is made canonical because `LoadReference` compares paths to detect files that refer
    // to each other in a circle.
    Read(ReadWhole(path), fs::weakly_canonical(fs::absolute(ToUtf8(path), ignored), ignored));
}

void CMayaFile::Read(std::string bytes, const std::string& path) {
    // Must come before loading, which spends from this budget.
    graph.budget.GrantFor(bytes.size());
    m_isBinary = IsBinary(bytes);
    CMayaLoader(*this, path).Load(bytes);
    // A file that ends early is accepted as long as it yielded at least one node.
    if (graph.GetNodes().empty() && graph.losses.contains(MayaLoss::cutShort)) throw CMayaError(CMayaError::damaged);
    // The ends stored in the statements are positions in this text, so it must be kept unchanged.
    // It is moved only now because the loader was reading from it.
    if (!m_isBinary) m_text = std::move(bytes);
}

void CMayaLoader::Load(std::string_view bytes) {
    IsBinary(bytes) ? ReadMayaBinary(bytes, *this) : ReadMayaAscii(bytes, *this);
}

CMayaNode& CMayaLoader::CreateNode(const std::string& type, std::string_view name, std::string_view parent) {
    // An unknown parent is treated like none.
    CMayaNode* above = parent.empty() ? nullptr : Find(parent).GetNode();
    CMayaNode& node = GetGraph().Add(type, m_prefix + std::string(name), above);
    node.origin = m_referrer ? CMayaNode::inReference : CMayaNode::inFile;
    // The units may change further on in the file, so each node keeps those in force when it was
    // made.
    node.lengthUnit = lengthUnit;
    node.angleUnit = angleUnit;
    return node;
}

CMayaPath CMayaLoader::Find(std::string_view name) {
    // A leading colon means the outermost namespace, so the prefix is not added. A name unknown
    // there is taken for a built-in node.
    if (name.starts_with(':')) {
        if (CMayaPath ordinary = GetGraph().Find(name.substr(1)); ordinary.GetNode()) return ordinary;
        return {{&GetGraph().GetBuiltIn(name)}};
    }
    if (m_prefix.empty()) return GetGraph().Find(name);
    // Every part of a path gets the prefix: with "ref_", "|a|b" becomes "|ref_a|ref_b", and "a|b"
    // becomes "ref_a|ref_b".
    std::string prefixed = name.starts_with('|') ? "" : m_prefix;
    for (const char c : name) {
        prefixed += c;
        if (c != '|') continue;
        // Many bars and a long prefix multiply, so the growth is paid for.
        GetGraph().budget.Spend(m_prefix.size());
        prefixed += m_prefix;
    }
    return GetGraph().Find(prefixed);
}

void CMayaLoader::AddParent(std::string_view child, std::string_view parent, bool move) {
    CMayaNode *below = Find(child).GetNode(), *above = Find(parent).GetNode();
    // With either node unknown, nothing happens.
    if (below && above) GetGraph().AddParent(*below, *above, move);
}

// Shortens each part between dots and keeps its index: on instance 0,
// "instObjGroups.objectGroups[1]" becomes "iog[0].og[1]".
std::string CMayaLoader::GetPlug(const CMayaPath& path, std::string_view written) {
    std::string plug;
    while (!written.empty()) {
        const std::string_view part = written.substr(0, written.find('.'));
        const size_t open = std::min(part.find('['), part.size());
        if (!plug.empty()) plug += '.';
        (plug += GetShortName(part.substr(0, open))) += part.substr(open);
        // Only an "iog" without an index gets the number of the instance; a written index stays.
        if (plug == "iog") plug = MayaElement(plug, GetGraph().GetInstanceNumber(path));
        // The last part has no dot behind it, hence the limit.
        written.remove_prefix(std::min(part.size() + 1, written.size()));
    }
    return plug;
}

CMayaConnection* CMayaLoader::Connect(std::string_view source, std::string_view target, bool append) {
    // Done before the names are taken apart, since a placeholder stands for a different node as
    // well as a different plug.
    for (std::string_view* const plug : {&source, &target})
        if (const std::string* edited = FindValue(m_placeHolders, *plug)) *plug = *edited;
    const size_t sourceDot = source.find('.'), targetDot = target.find('.');
    if (sourceDot == source.npos || targetDot == target.npos) return nullptr;
    const CMayaPath from = Find(source.substr(0, sourceDot)), to = Find(target.substr(0, targetDot));
    if (!from.GetNode() || !to.GetNode()) return nullptr;
    const std::string out = GetPlug(from, source.substr(sourceDot + 1)), in = GetPlug(to, target.substr(targetDot + 1));
    CMayaConnection& connection = append ? GetGraph().Append(*from.GetNode(), out, *to.GetNode(), in)
                                         : GetGraph().Connect(*from.GetNode(), out, *to.GetNode(), in);
    // Keeps `CMayaFile::Write` from adding the connection a second time to the text that already
    // has it.
    connection.isFromFile = true;
    return &connection;
}

void CMayaLoader::Disconnect(std::string_view source, std::string_view target) {
    const size_t sourceDot = source.find('.'), targetDot = target.find('.');
    if (sourceDot == source.npos || targetDot == target.npos) return;
    const CMayaPath from = Find(source.substr(0, sourceDot)), to = Find(target.substr(0, targetDot));
    if (!from.GetNode() || !to.GetNode()) return;
    const std::string in = GetPlug(to, target.substr(targetDot + 1));
    const auto [first, last] = from.GetNode()->outputs.equal_range(GetPlug(from, source.substr(sourceDot + 1)));
    for (auto output = first; output != last; ++output) {
        // One output may feed many plugs, and a file may disconnect many times, so each one looked
        // at is paid for.
        GetGraph().budget.Spend(1);
        CMayaConnection& connection = *output->second;
        if (connection.target != to.GetNode()) continue;
        // An element of an array is not named: it was the next free one.
        if (connection.targetPlug == in || connection.targetPlug.starts_with(in + '['))
            return GetGraph().Disconnect(connection);
    }
}

void CMayaLoader::SetPlaceHolder(std::string_view name, std::string plug) {
    const size_t dot = name.find('.');
    if (dot == name.npos) return;
    GetGraph().budget.Spend(name.size() + plug.size());
    // The key is the node's name with its dot, then the plug in its short form.
    m_placeHolders[std::string(name.substr(0, dot + 1)) + GetPlug({}, name.substr(dot + 1))] = std::move(plug);
}

void CMayaLoader::LoadReference(std::string storedPath, const std::string& prefix) {
    constexpr int kDeepest = 64;
    constexpr uint64_t kSearchWeight = 1000;
    // Paid even if the file is missing, as the search for it already costs time.
    GetGraph().budget.Spend(kSearchWeight + m_prefix.size());
    // "a.ma{2}" becomes "a.ma". Without an opening brace, `rfind` gives the largest value and the
    // length stays.
    if (storedPath.ends_with('}')) storedPath.resize(std::min(storedPath.rfind('{'), storedPath.size())); // its copy
    std::ranges::replace(storedPath, '\\', '/');
    storedPath = ToUtf8(FromNarrowText(storedPath));

    std::error_code error;
    const fs::path path = fs::canonical(FindReference(fs::path(m_path).parent_path(), storedPath), error);
    bool canRead = !error && fs::is_regular_file(path, error);
    int depth = 0;
    // Refuses a file that is still being read further up the chain, which would never end, and a
    // reference from a chain of 64 loaders.
    for (const CMayaLoader* loader = this; loader; loader = loader->m_referrer)
        canRead = canRead && loader->m_path != path && ++depth < kDeepest;

    const CString name = FromUtf8(path.native());
    // Six bytes are enough for both tests: the length of "//Maya", and more than the four of a
    // binary file.
    std::string bytes(6, '\0');
    CFile file; // any file may be named: only scenes are read on
    canRead = canRead && file.Open(name, CFile::modeRead) && file.Read(bytes.data(), bytes.size()) == bytes.size();
    if (!canRead || !(IsBinary(bytes) || bytes == "//Maya"))
        return GetGraph().NoteLoss(MayaLoss::reference, storedPath);

    bytes = ReadWhole(name);
    // Only the first reading of a file adds to the budget; repeated ones use it up. A file of
    // 4,000 bytes brings 256,000 units, and each reading costs 1,000 for its size besides the cost
    // of the search.
    if (std::ranges::find(m_file.references, name) == m_file.references.end()) {
        m_file.references.push_back(name);
        GetGraph().budget.GrantFor(bytes.size());
    }
    GetGraph().budget.Spend(bytes.size() / 4);
    try {
        // Prefixes add up along the chain of references.
        CMayaLoader(m_file, path, m_prefix + prefix, this).Load(bytes);
    } catch (const CMayaError& failure) {
        // A damaged reference is noted as a loss, and the scene goes on. A spent budget is shared
        // by the whole scene, so that error ends everything.
        if (failure.m_kind != CMayaError::damaged) throw;
        GetGraph().NoteLoss(MayaLoss::reference, storedPath);
    }
}

void CMayaLoader::AddStatement(CMayaFile::Statement statement) {
    // Statements of references are dropped, as their positions belong to another text than the one
    // that is saved.
    if (!m_referrer) m_file.m_statements.push_back(std::move(statement));
}

void CMayaLoader::NoteCutShort() { GetGraph().NoteLoss(MayaLoss::cutShort, fs::path(m_path).filename()); }
