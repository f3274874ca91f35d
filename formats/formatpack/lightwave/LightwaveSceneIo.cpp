/*
 * Builds a scene from a LightWave scene script by finding the object files it names and copying
 * their nodes under the right parents. Read parses the script and hands it to CSceneMaker, whose
 * Run takes items parents first. For each item with an object, LoadObject gets the path from
 * CObjectFinder, the source scene from GetObjectFile and the new nodes from CopyNode. Files and
 * first copies are cached for the run, so repeated items share them. An object that can't be found
 * or read costs a warning, not the scene. GetCompanionFiles uses the same finder but doesn't open
 * the objects.
 */
#include "formats/formatpack/lightwave/LightwaveSceneIo.h"

#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/iff/SceneTools.h"
#include "formats/formatpack/iff/Warnings.h"
#include "formats/formatpack/lightwave/LightwaveIo.h"
#include "formats/formatpack/lightwave/LwsScript.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"

#include <filesystem>

namespace {

/// Finds the files that a scene names.
class CObjectFinder {
public:
    explicit CObjectFinder(const CString& sceneFile) : m_upwards(GetFoldersUpwards(sceneFile)) {}

    /// Empty when there is none; the same text for all names of one file.
    const CString& Find(const CString& name) {
        // Failed searches are kept too, as empty text, so a missing file is searched for once per
        // spelling of its name. References into a std::map stay valid as names are added, so
        // callers may hold the result while the finder lives.
        const auto [entry, isNew] = m_found.try_emplace(name);
        if (isNew) entry->second = Search(ToSlashedPath(name));
        return entry->second;
    }

private:
    CString Search(const CString& path) const {
        // The order decides which of several files with the same name wins: the path as given from
        // the scene's folders upwards and the current directory, then the bare name in the first
        // of those folders, and last the path in the folders of the preferences.
        CStringArray folders = m_upwards;
        folders.Add(fileGetCurrentDirectory());
        if (CString found = FindIn(folders, path); !found.IsEmpty()) return found;
        // Without a slash ReverseFind gives -1, so Mid starts at 0 and keeps the whole name. In
        // "Objects/Chair.lwo" the slash is at 7, which leaves "Chair.lwo".
        const CString name = path.Mid(path.ReverseFind(L'/') + 1);
        if (CString found = FindIn({m_upwards[0]}, name); !found.IsEmpty()) return found;
        folders = C3DPreferences::Get3DPreferences().GetLWPaths();
        for (CString& folder : folders) folder = fileMakeAbsolutePath(m_upwards[0], folder);
        return FindIn(folders, path);
    }

    static CString FindIn(const CStringArray& folders, const CString& path) {
        for (const CString& folder : folders) {
            const std::filesystem::path found = ToUtf8(fileFindNamed(folder, path, true));
            // Resolving the folder gives one text for different spellings of a path, and
            // CSceneMaker needs that as the key of its files. The last part isn't resolved, so a
            // linked file keeps its own name.
            std::error_code failure;
            if (is_regular_file(found, failure))
                return FromUtf8((canonical(found.parent_path(), failure) / found.filename()).native());
        }
        return {};
    }

    CStringArray m_upwards;
    std::map<CString, CString> m_found;
};

// Serves a single Run. It refers to the scene and the log, so both must outlive it.
class CSceneMaker {
public:
    CSceneMaker(C3DScene& scene, const CString& fileName, CIoOptions& log)
        : m_scene(scene), m_finder(fileName), m_log(log), m_warnings(log) {}

    void Run(const LwsScript& script);

private:
    using Nodes = std::vector<const C3DSceneNode*>; // each behind its parent

    /// A file that is read once for all items that name it.
    struct ObjectFile {
        // Null when the file couldn't be read; the nodes below point into this scene.
        CRef<C3DScene> scene;
        Nodes all;
        // Nodes whose layer number is 0 are missing here and stand in the full list only.
        std::map<int, Nodes> layers;
    };

    /// Null when the item has nothing to show.
    C3DSceneNode* LoadObject(const LwsItem& item, C3DSceneNode* parent);
    const ObjectFile& GetObjectFile(const CString& path);
    CRef<C3DScene> ReadObjectFile(const CString& path);
    C3DSceneNode* CopyNode(const C3DSceneNode& source, C3DSceneNode* parent, bool isHidden);

    C3DScene& m_scene;
    CObjectFinder m_finder;
    CIoOptions& m_log;
    CWarnings m_warnings;
    std::map<CString, ObjectFile> m_files;
    // From an object of a source scene to its first copy. The source scenes stay in m_files, so an
    // address can't come to mean another object during the run.
    std::map<const C3DBaseObject*, C3DBaseObject*> m_copies;
    size_t m_repeatedNodes = 0;
};

void CSceneMaker::Run(const LwsScript& script) {
    if (script.hasOldMotion) m_warnings.Add(TEXT_OLD_MOTION);
    if (script.endsInPlugin) m_warnings.Add(TEXT_ENDS_EARLY);
    std::vector<uint32_t> parents;
    for (const LwsItem& item : script.items) parents.push_back(item.parent);
    std::vector<C3DSceneNode*> nodes(parents.size());
    // An item may stand before its parent in the script. If item 0 has parent 2, item 2 is handled
    // first, so nodes[2] is set when item 0 asks for it.
    for (const uint32_t i : OrderParentsFirst(parents)) {
        ThrowIfCancelled();
        const LwsItem& item = script.items[i];
        C3DSceneNode* parent = parents[i] == kIffNone ? nullptr : nodes[parents[i]];
        if (item.objectFile) nodes[i] = LoadObject(item, parent);
        // A missing object still places its children.
        if (!nodes[i]) nodes[i] = AddNamedNode(m_scene, parent, new C3DGroup, item.objectFile.value_or(item.name));
        // The item's keys go onto the node that LoadObject returned, which is why that node must
        // not bring keys from the object file.
        item.motion.AddKeysTo(*nodes[i]);
        if (item.hasPivot) m_warnings.Add(TEXT_PIVOT, nodes[i]->GetName());
    }
    m_scene.CleanGroups(true);
}

C3DSceneNode* CSceneMaker::LoadObject(const LwsItem& item, C3DSceneNode* parent) {
    const CString& path = m_finder.Find(*item.objectFile);
    if (path.IsEmpty()) return m_warnings.Add(TEXT_OBJECT_NOT_FOUND, *item.objectFile), nullptr;
    const ObjectFile& file = GetObjectFile(path);
    if (!file.scene) return m_warnings.Add(TEXT_OBJECT_NOT_READ, *item.objectFile), nullptr;
    const Nodes* const nodes = item.layer ? FindValue(file.layers, *item.layer) : &file.all;
    if (!nodes) return m_warnings.Add(TEXT_LAYER_NOT_FOUND, *item.objectFile, *item.layer), nullptr;
    // Checked before an item is copied, so one item can still carry the count past the limit.
    if (m_repeatedNodes > kMostRepeatedNodes) RefuseCopies();

    const auto isShown = [](const C3DSceneNode* node) { return node->GetObjectKindOf() != OBJECT_GROUP; };
    const auto isMoved = [](const C3DSceneNode* node) { return node->GetKeyNbr() > 0; };
    // A lone object needs no group around it. Keys on any node, even on a group, rule this out:
    // they would be lost with the group or meet the item's own motion on the same node.
    if (std::ranges::count_if(*nodes, isShown) == 1 && std::ranges::none_of(*nodes, isMoved))
        return CopyNode(**std::ranges::find_if(*nodes, isShown), parent, item.isHidden);

    C3DSceneNode* group = AddNamedNode(m_scene, parent, new C3DGroup, fileStripPath(path));
    std::map<const C3DSceneNode*, C3DSceneNode*> copies;
    // Parents come first in the list, so their copies are already known. A node whose parent is
    // outside the chosen layer goes directly under the new group.
    for (const C3DSceneNode* node : *nodes)
        copies[node] = CopyNode(*node, GetValueOr(copies, file.scene->GetParent(node), group), item.isHidden);
    return group;
}

const CSceneMaker::ObjectFile& CSceneMaker::GetObjectFile(const CString& path) {
    const auto [entry, isNew] = m_files.try_emplace(path);
    ObjectFile& file = entry->second;
    // A failed read leaves its entry with a null scene, so later items get their warning without
    // another attempt. The steps below run once for each file that was read.
    if (!isNew || !(file.scene = ReadObjectFile(path))) return file;

    for (const auto& [node, object] : WalkNodes(*file.scene)) {
        file.all.push_back(node);
        if (const int layer = CLightwaveIo::GetLayerOf(*node)) file.layers[layer].push_back(node);
    }
    m_scene.CopyMaterials(*file.scene, CMaterials::COPY_MISSING);
    m_scene.AddCompanionFile(path);
    for (const CString& companion : file.scene->GetCompanionFiles()) m_scene.AddCompanionFile(companion);
    for (const CString& folder : GetFoldersUpwards(path)) m_scene.AddTexturePath(folder);
    return file;
}

CRef<C3DScene> CSceneMaker::ReadObjectFile(const CString& path) {
    C3DIo io(CFileNameSpec(path, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
    // A scene is no object, and could lead back to this one.
    if (!io.PrepareReading() || dynamic_cast<CLightwaveSceneIo*>(io.GetParser())) return {};
    if (auto* parser = dynamic_cast<CLightwaveIo*>(io.GetParser())) parser->SetSceneObjectMode();
    CSceneImportOptions options;
    CRef<C3DScene> scene(io.Read(false, &options));
    // Without this, a cancelled read would pass for an unreadable object and the import would go
    // on.
    if (io.GetIoError() == IO_CANCELLED) throw CIoCancelled();
    for (const IoLogInfo& entry : options.GetLog())
        if (entry.level != IoLogInfo::information)
            m_log.AddLogInfo(IoLogInfo::warning, fileStripPath(path) + L": " + entry.text);
    return scene;
}

/// Items of the same layer get nodes of their own, which show one object.
C3DSceneNode* CSceneMaker::CopyNode(const C3DSceneNode& source, C3DSceneNode* parent, bool isHidden) {
    // A reference into the map, so the assignment below also records the first copy.
    C3DBaseObject*& first = m_copies[source.GetBaseObject()];
    const bool isRepeated = first != nullptr;
    // Three items that show a file of 4 nodes with distinct objects add 0, 4 and 4, which makes 8.
    m_repeatedNodes += isRepeated;
    C3DBaseObject* object = isRepeated ? m_scene.CreateObjectInstance(first) : first = source.GetBaseObject()->Copy();
    C3DSceneNode* node = AddNamedNode(m_scene, parent, object, source.GetName());
    node->SetFlag(NODE_HIDDEN, isHidden || source.IsFlagSet(NODE_HIDDEN));
    node->GetCustomData() = source.GetCustomData();
    CLightwaveIo::ForgetLayer(*node);
    // Assigns the C3DKeyframable part alone, through the base class.
    static_cast<C3DKeyframable&>(*node) = source;
    return node;
}

LwsScript ReadScript(const CString& fileName) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    return LwsScript(file.GetText());
}

}

void CLightwaveSceneIo::LoadDefaultOptions(CSceneImportOptions& options) { options.m_swap = SWAP_YZ; }

C3DScene* CLightwaveSceneIo::Read(const CString& fileName, CSceneImportOptions& options) {
    const LwsScript script = ReadScript(fileName);
    ThrowIfCancelled();
    // The reference owns the scene until Detach, so an exception in between releases it.
    CRef<C3DScene> scene(C3DScene::Create());
    CSceneMaker(*scene, fileName, options).Run(script);
    return scene.Detach();
}

CStringArray CLightwaveSceneIo::GetCompanionFiles(const CString& fileName) {
    CObjectFinder finder(fileName);
    // Several names can lead to one file; the set lists it once. Missing files share the empty
    // text, which is left out below.
    std::set<CString> paths;
    for (const LwsItem& item : ReadScript(fileName).items)
        if (item.objectFile) paths.insert(finder.Find(*item.objectFile));
    CStringArray files;
    for (const CString& path : paths)
        if (!path.IsEmpty()) files.Add(path);
    return files;
}
