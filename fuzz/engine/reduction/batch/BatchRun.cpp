/*
 * Runs the batch reduction from loading to saving, with options taken from the input. The first
 * bytes choose the format, the settings and when to cancel; the rest is written to a temporary
 * folder as the model file. DoBatchOptimization gets Load, Save and ReceiveProgress as callbacks,
 * which share one CHost through the user data pointer. The run aborts when a mesh still needs
 * repair before it is written, or when a write fails without giving a reason.
 */
#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "fuzz/CountReading.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"

#include <cstdlib>
#include <numbers>

namespace {

/// Digits choose how the model is reduced, and the model follows them. Other bytes than digits choose as well.
class CInput {
public:
    CInput(const uint8_t* data, size_t size) : m_bytes(reinterpret_cast<const char*>(data), size) {}
    // Uses up one byte per call while there are some, so the order of the calls is the format of
    // the input: a call added or moved shifts the meaning of the bytes behind it. With 13 values
    // '4' picks values[4], and so does 'A', since 65 - 48 = 17 and 17 % 13 = 4. Once the input is
    // empty, the first value is taken.
    template <class Value, size_t count> Value Choose(const Value (&values)[count]) {
        if (m_bytes.empty()) return values[0];
        const size_t choice = uint8_t(m_bytes.front() - '0') % count;
        m_bytes.remove_prefix(1);
        return values[choice];
    }
    std::string GetModel() const { return std::string(m_bytes); }

private:
    std::string_view m_bytes;
};

// The level is a share with SIZE_BY_RATIO, and a number of faces or points with SIZE_BY_COUNT.
struct CSize {
    double level;
    unsigned mode;
};

// Makes 23 choices of one byte each. With the format before them and the cancelling after them,
// the model begins at the 26th byte.
CBatchSettings ChooseSettings(CInput& input) {
    CBatchSettings settings;
    settings.extension = input.Choose<const wchar_t*>({L".obj", L".stl", L".3ds", L".dxf", L".cob", L".wrl", L".lwo",
                                                       L".x", L".xsi", L".lxo", L".c4d", L".skp", L".ply"});
    const auto [level, sizeMode] = input.Choose<CSize>({{0.5, SIZE_FACES | SIZE_BY_RATIO},
                                                        {0.1, SIZE_POINTS | SIZE_BY_RATIO},
                                                        {0, SIZE_FACES | SIZE_BY_RATIO},
                                                        {1, SIZE_FACES | SIZE_BY_RATIO},
                                                        {4, SIZE_FACES | SIZE_BY_COUNT},
                                                        {4, SIZE_POINTS | SIZE_BY_COUNT}});
    settings.sizeMode = sizeMode;
    settings.levels = {level};
    // Asks for a second result at half the level: 0.5 is followed by 0.25 and 4 by 2, while 0
    // stays 0.
    if (input.Choose({false, true})) settings.levels.push_back(level / 2);

    unsigned& mode = settings.optimizeMode;
    mode = input.Choose({OPTIMIZE_PROTECT_BORDERS, OPTIMIZE_EXCLUDE_BORDERS, OPTIMIZE_CRUNCH_BORDERS});
    // The factor sets a flag together with bits above it: a flag of 0x10 would give 0x10, 0x30,
    // 0x50 or nothing. This holds only while the two bits above each of these flags belong to the
    // same feature.
    for (const unsigned keep : {OPTIMIZE_KEEP_MATERIALS, OPTIMIZE_KEEP_UV, OPTIMIZE_KEEP_VC, OPTIMIZE_KEEP_NORMALS})
        mode |= keep * input.Choose({1u, 3u, 5u, 0u}); // the bits that protect and fix the feature follow
    mode |= input.Choose<unsigned>({0, OPTIMIZE_SYMETRY_YZ, OPTIMIZE_SYMETRY_XZ, OPTIMIZE_SYMETRY_XY});
    mode |= input.Choose<unsigned>({0, OPTIMIZE_FREEZE_SELECTION});
    constexpr unsigned kCareful = OPTIMIZE_COMPACT_FACES | OPTIMIZE_PREVENT_FLIP;
    mode |= input.Choose({kCareful, 0u, kCareful | OPTIMIZE_AUTO_STOP, kCareful | OPTIMIZE_LOCK_POSITION});
    settings.exportFlags =
        input.Choose<unsigned>({0, EXPORT_REMOVE_UV | EXPORT_REMOVE_VERTEX_COLORS | EXPORT_REMOVE_NORMALS});

    settings.textureTolerance = input.Choose<float>({-1, 0, 0.1f, 1});
    settings.colourTolerance = input.Choose({-1, 0, 255});
    settings.normalThreshold = input.Choose<double>({-1, 0, std::numbers::pi / 2});
    settings.symetryTolerance = input.Choose<float>({-1, 0, 0.1f, 1});
    settings.highestCost = input.Choose<float>({-1, 0, 0.01f, 1e10f});
    settings.movesLeast = input.Choose({true, false});
    settings.sparesSmall = input.Choose({false, true});
    settings.hiddenNodes = input.Choose({true, false});
    settings.healsSeams = input.Choose({true, false});
    settings.mergeDistance = input.Choose<float>({-1, 0, 0.1f, 1e30f});
    settings.mergesCoplanar = input.Choose({false, true});
    return settings;
}

// State that the callbacks share. Load returns a bare pointer, so the reference here keeps the
// scene alive until Save is called with release or another model is loaded.
struct CHost {
    int questions; ///< until the user cancels; never when negative
    CRef<C3DScene> scene;
};

C3DScene* Load(bool, const CString& fileName, CString& reason, void* host) {
    CIoOptions log(true);
    CRef<C3DScene>& scene = static_cast<CHost*>(host)->scene;
    scene = ReadModel(fileName, log, reason);
    // Faces with the materials 0, 2, 4 and so on get selected, so that OPTIMIZE_FREEZE_SELECTION
    // has something to act on.
    if (CountReading(bool(scene)))
        SelectFaces(*scene, [](const C3DSceneNode&, uint32_t material) { return material % 2 == 0; });
    return scene.Get();
}

/// Whatever was reduced, the meshes are sound, and what cannot be written has a reason.
bool Save(bool release, bool, const CString& fileName, CSceneExportOptions& options, C3DScene* scene, CString& reason,
          void* host) {
    // A call with release only lets go of the scene: nothing is checked or written.
    if (release) {
        static_cast<CHost*>(host)->scene = {};
        return true;
    }
    C3DGeomObject* object = nullptr;
    // GetNextNode moves pos on, so the loop has no step of its own.
    for (C3DNodePos pos = scene->GetFirstNode(OBJECT_GEOMETRY); pos;) {
        scene->GetNextNode(object, pos);
        if (object->GetFaceList()) CompleteNormals(*object, *scene); // as writers do, since corners may lack one
        if (RepairMesh(*object) != CMeshRepairs{}) std::abort();
    }
    const bool isWritten = WriteModel(fileName, *scene, options, reason);
    if (!isWritten && reason.IsEmpty()) std::abort();
    return isWritten;
}

// Only messages with PROGRESS_CANCEL count down. From 1, the first answer is no and the second is
// yes; the counter is then -1, so the answers after that are no again.
bool ReceiveProgress(unsigned message, const OmbrevaxProgressInfo&, void* host) {
    return message & PROGRESS_CANCEL && static_cast<CHost*>(host)->questions-- == 0;
}

// XDG_CONFIG_HOME is replaced in any case, while a TMPDIR that is already set stays.
void Init() {
    setenv("XDG_CONFIG_HOME", "/dev/null", 1); // no settings are read or written
    setenv("TMPDIR", "/dev/shm", 0);
    SetUserPreferencesPath(L"/nonexistent/");
    Init3DZor(0);
}

}

/// Reads, reduces and writes a model with the options of the command line. A result of the same format replaces it.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    [[maybe_unused]] static const bool isReady = (Init(), true);
    CInput input(data, size);
    const std::string format = input.Choose(
        {".obj", ".stl", ".dxf", ".cob", ".wrl", ".x", ".xsi", ".3ds", ".lwo", ".lws", ".lxo", ".c4d", ".skp", ".a3d"});
    CBatchSettings settings = ChooseSettings(input);
    CHost host{input.Choose({-1, 1, 5, 20}), {}};

    const TemporaryFolder folder;
    settings.folder = folder.File("");
    settings.name = L"model";
    // The options hold mere pointers to the record and the host, so both have to outlive
    // DoBatchOptimization.
    CCustomData record = settings.GetRecord();
    _BatchOmbrevaxOptions options;
    options.settings = &record;
    options.flags = BATCH_WITHOUT_WIZARD;
    options.load = Load;
    options.save = Save;
    options.progress = ReceiveProgress;
    options.userData = &host;
    options.files.Add(folder.Write("model" + format, input.GetModel()));
    DoBatchOptimization(options);
    return 0;
}
