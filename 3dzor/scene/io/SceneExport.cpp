/*
 * Fits a scene to what a format can hold before a writer gets it. InitExport takes a copy that
 * shares its meshes with the original, or the scene itself with EXPORT_IN_PLACE, and
 * CExportPreparation::Run takes it through a fixed sequence of steps, many of them switched by
 * flags. The steps share the options: one may set a flag that a later one reads, and log entries,
 * losses and exceeded limits collect there. Their order matters, since later steps rely on the
 * normals, coordinates and counts that earlier ones leave. The copy stays with the options until
 * ReleaseExport.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/editing/ProjectedTextures.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/io/NodeNames.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/objects/ObjectCreator.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/objects/Patch.h"
#include "3dzor/scene/tree/Filter.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "3dzor/scene/tree/UpAxis.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <functional>
#include <set>

namespace {

// Marks the faces that CutFaces wants cut. It is cleared on the whole mesh first, so a bit that
// came with the source has no effect.
constexpr unsigned kToBeCut = 0x8000; // face flag
// What is disconnected at a seam is marked as border, and by one more bit that is for writers alone.
constexpr unsigned kDisconnectedPoint = POINT_BORDER | 0x80, kDisconnectedFace = FACE_BORDER | 0x4000;

// Adds the reference that the new object will hold, so that original and copy can each let go of
// the list in their own time. Null passes through for meshes that lack one.
template <class List> List* Share(List* list) {
    if (list) list->AddRef();
    return list;
}

/// Lets the copy of a scene show the meshes of the original. An operation that changes one gives the copy its own
/// (C3DGeomObject::OwnContent), so the original stays as it is and what nobody changes is never copied.
class CSharingObjectCreator : public C3DObjectCreator {
public:
    C3DBaseObject* GetNewObjectFrom(const C3DBaseObject* source, bool& copyContent) override {
        const auto* mesh = ObjectAs<C3DGeomObject>(source);
        // Patches and objects that aren't meshes are copied in the ordinary way, with their
        // content.
        if (!mesh || mesh->GetKindOf() == OBJECT_PATCH) return C3DObjectCreator::GetNewObjectFrom(source, copyContent);
        // Tells the caller that the content is already in place; copying it as well would undo the
        // sharing.
        copyContent = false;
        // The table of channels is the copy's own and only what they hold is shared. Removing a
        // channel from the copy therefore leaves the original's table as it is.
        auto* channels = CDependentChannels::Create();
        channels->CopyChannels(*mesh->GetChannels(), CHANNEL_ALL,
                               CDependentChannels::COPY_ID | CDependentChannels::COPY_SKIP_DERIVED |
                                   CDependentChannels::COPY_SHARE);
        if (mesh->GetKindOf() == OBJECT_POLYGON)
            return new C3DObject(Share(mesh->GetPointList()), Share(mesh->GetFaceList()), channels);
        auto* curve = new C3DCurve;
        curve->SetPointList(Share(mesh->GetPointList()));
        curve->SetFaceList(Share(mesh->GetFaceList()));
        curve->SetChannels(channels);
        return curve;
    }
};

/// Puts polygon objects in the place of patches.
class CPatchConverter : public C3DObjectCreator {
public:
    CPatchConverter(bool subdivided, CSceneExportOptions& options) : m_subdivided(subdivided), m_options(options) {}

    C3DBaseObject* ConvertToType(const C3DSceneNode* node, const C3DBaseObject* object) override {
        auto* patch = ObjectAs<C3DPatch>(object);
        // Anything but a patch goes back unchanged, which leaves the node with the object it has.
        if (!patch) return const_cast<C3DBaseObject*>(object);
        m_options.AddLogInfo(IoLogInfo::information, FormatString(TEXT_CONVERTING_TO_POLYGONS, node->GetName()));
        // Either the smooth surface that the patch stands for, or the coarse mesh that it was made
        // from.
        return m_subdivided ? patch->GetFinalObject(true) : patch->GetSourceObject();
    }

private:
    bool m_subdivided;
    CSceneExportOptions& m_options;
};

/// Takes groups that hold nothing but a mesh of their own name, and do nothing for it.
class CFilterOfDoubledGroups : public C3DFilter {
public:
    using C3DFilter::ProcessNode;
    bool ProcessNode(const C3DSceneNode* node) const override {
        const C3DScene& scene = *node->GetScene();
        const CString& name = node->GetName();
        // Goes down a chain of groups as long as each holds a single child of the same name. For
        // "Car" > "Car" > mesh "Car" both groups are taken; a second child, another name or a
        // group that moves something ends it with false.
        while (node->GetObjectKindOf() == OBJECT_GROUP && !MovesAnything(*node)) {
            node = scene.GetChildNode(node);
            if (!node || scene.GetRightNode(node) || node->GetName() != name) return false;
            if (node->IsGeomObject()) return true;
        }
        return false;
    }

private:
    static bool MovesAnything(const C3DSceneNode& node) {
        C4x4TMatrix<float> matrix;
        node.GetObjectLocalTM(0, matrix);
        // A range with a length means movement over time, which counts even if the matrix at time
        // 0 is the identity.
        const CTimeRange range = node.GetTimeRange();
        return !matrix.IsIdentity() || range.GetStart() != range.GetEnd();
    }
};

/// Whether a face shows something else on its back than in front.
bool HasOtherBacks(const C3DScene& scene, const C3DGeomObject& object) {
    const C3DFaceList* faces = object.GetFaceList();
    if (!faces || !faces->HasBackFaceMaterials()) return false;
    const auto getPicture = [](const C3DMaterial& material) {
        return material.GetDiffuseMaps() ? material.GetDiffuseMaps()->GetFileName() : CString();
    };
    // Each pair of front and back material is compared once, however many faces use it.
    std::set<std::pair<unsigned, unsigned>> pairs;
    for (int face = 0; face < faces->GetSize(); face++)
        if (faces->IsValid(face)) pairs.emplace(faces->GetMaterials()[face], faces->GetBackFaceMaterial(face));
    return std::ranges::any_of(pairs, [&](const auto& pair) {
        const C3DMaterial *front = scene.GetMaterialByID(pair.first), *back = scene.GetMaterialByID(pair.second);
        // A back without a material of its own shows nothing different. Otherwise the colours and
        // the files of the first diffuse textures are compared, so two materials that differ only
        // in name or shine count as the same.
        return back && (!front || back->GetDiffuseColor() != front->GetDiffuseColor() ||
                        getPicture(*back) != getPicture(*front));
    });
}

bool IsInIdentifiers(wchar_t c) {
    return (c >= L'0' && c <= L'9') || (c >= L'A' && c <= L'Z') || (c >= L'a' && c <= L'z') || c == L'_';
}

/// Whether a name would hardly be known again; an underscore for a blank or a dot does no harm.
bool LosesLetters(unsigned rule, const CString& name) {
    // "front wheel" becomes "front_wheel" and is still known, while "Räder" becomes "R_der" and
    // has lost a letter. Other rules keep such letters, so they never report one.
    return rule & NAME_RULE_IDENTIFIER && std::ranges::any_of(name.Str(), [](wchar_t c) { return c >= 0x80; });
}

/// The name in the characters that a format can hold.
CString ApplyNameRule(unsigned rule, const CString& name, const CString& whenEmpty) {
    // An empty name stays empty unless the rule forbids it. The length isn't cut here: it is
    // passed to GetUniqueNames, which needs it when it makes names differ.
    CString result = name.IsEmpty() && rule & NAME_RULE_NOT_EMPTY ? whenEmpty : name;
    // The stricter rule covers the other: "wheel 2.a" becomes "wheel_2_a" for identifiers, but
    // "wheel_2.a" where only blanks are barred.
    if (rule & NAME_RULE_IDENTIFIER)
        std::ranges::replace_if(result.Str(), std::not_fn(IsInIdentifiers), L'_');
    else if (rule & NAME_RULE_NO_SPACES)
        result.Replace(L' ', L'_');
    return result;
}

/// One preparation: each function is one thing that a format can ask for.
class CExportPreparation {
public:
    CExportPreparation(C3DScene& scene, CSceneExportOptions& options) : m_scene(scene), m_options(options) {}
    bool Run();

private:
    // True if at least one of the given flags is set, not only if all are. Run uses that to ask
    // for either of two ways at once.
    bool IsSet(unsigned flags) const { return m_options.m_flags & flags; }
    template <class... Arguments> void Log(unsigned text, const Arguments&... arguments) {
        m_options.AddLogInfo(IoLogInfo::information, FormatString(text, arguments...));
    }
    /// Every mesh, curve and patch with its node, once for an object that several nodes show.
    auto WalkObjects() const { return WalkGeometry(m_scene, OBJECT_GEOMETRY, WALK_OBJECTS_ONCE); }

    void StandUpright();
    void ConvertUnit();
    /// Notes what goes because of the flag, if that is the format's doing and not the user's choice.
    void NoteLoss(unsigned flag, const CString& what) {
        if (m_options.m_forcedFlags & flag) m_losses.Note(ELoss::OfScene, what);
    }
    bool IsLeftOut(const C3DSceneNode& node) const;
    void RemoveObjects();
    void RemoveChannels(C3DSceneNode& node, C3DGeomObject& object);
    void RemoveTextures();
    void CleanObject(C3DGeomObject& object);
    void PinProjectedTextures();
    void ConvertToGlobalCoordinates();
    /// Formats that force one mesh of all hold none.
    bool HoldsNormals() const {
        return !IsSet(EXPORT_REMOVE_NORMALS) && !(m_options.m_forcedFlags & EXPORT_CONCATENATE);
    }
    void WorkOutNormals();
    void CutFaces();
    bool UsesSeveralSets(const C3DGeomObject& object) const;
    void UnifyChannels();
    void KeepShownCoordinates();
    void ShowHidden();
    void Concatenate();
    bool FitsLimits();
    void MatchMaterials();
    template <class Named>
    void Rename(Named& owner, const CString& name, unsigned text, unsigned rule, bool isMadeUp = false);
    void ChangeNames();
    void NoteLostExtras();

    C3DScene& m_scene;
    CSceneExportOptions& m_options;
    // A reference into the options, so what is noted here is still there for the sentence after
    // the preparation is gone. It must stay declared below m_options, from which it is set.
    CSaveLosses& m_losses = m_options.m_losses;
};

/// Formats differ in which axis is up. OBJ and STL files don't tell theirs, and scanners, slicers and robots rely on
/// the same numbers in both.
void CExportPreparation::StandUpright() {
    const unsigned from = m_scene.GetAxesFormat(), to = m_options.m_format;
    const std::set formats{from, to};
    // Nothing is turned if one side doesn't tell its axes, for the pair of formats named above, or
    // if both have the same axis up.
    if (formats.contains(0) || formats == std::set{"WAVF"_4cc, "STL "_4cc} || HasYUp(from) == HasYUp(to)) return;
    // This changes the option and not the scene. Run reads it later for OrientScene, so this step
    // has to come before that one.
    if (HasYUp(from) && m_options.m_upAxis == UP_AXIS_Z)
        m_options.m_upAxis = UP_AXIS_KEEP; // the format would lay it back down
    else
        m_scene.SwapCoordinates(HasYUp(from) ? SWAP_Y_UP_TO_Z_UP : SWAP_Z_UP_TO_Y_UP);
}

void CExportPreparation::ConvertUnit() {
    if (m_options.m_unit == UNIT_UNDEFINED || !m_scene.IsUnitDefined()) return;
    // Both factors are centimetres per unit: from metres to millimetres that is 100 / 0.1, a scale
    // of 1000.
    const double scale = m_scene.GetScaleFactor() / C3DScene::GetUnitFactor(m_options.m_unit);
    // Half a percent is taken for the same unit. The root then gets no key, which
    // ConvertToGlobalCoordinates would read as movement.
    if (std::abs(scale - 1) <= 0.005) return;
    // The scale goes into the matrix of the root and not into the points, so meshes shared with
    // the original stay shared.
    auto& key = m_scene.GetRoot()->CreateKey<C3DMatrixKey>(0, kMatrixKey);
    C4x4TMatrix<float> matrix = key.ToMatrix();
    matrix.Scale(scale, scale, scale);
    key.SetMatrix(matrix);
}

bool CExportPreparation::IsLeftOut(const C3DSceneNode& node) const {
    const unsigned kind = node.GetObjectKindOf();
    return node.GetBaseObject()->IsFlagSet(OBJECT_EMPTY) || (kind == OBJECT_POLYGON && IsSet(EXPORT_REMOVE_POLYGONS)) ||
           (kind == OBJECT_CURVE && IsSet(EXPORT_REMOVE_CURVES)) ||
           (kind == OBJECT_PATCH && IsSet(EXPORT_REMOVE_PATCHES)) ||
           (node.IsFlagSet(NODE_HIDDEN) && !IsSet(EXPORT_HIDDEN_OBJECTS));
}

void CExportPreparation::RemoveObjects() {
    // Goes by nodes and not by objects, since one node may be hidden while another shows the same
    // mesh.
    for (const auto& [node, object] : WalkGeometry(m_scene)) {
        if (!IsLeftOut(*node)) continue;
        Log(TEXT_REMOVING_OBJECT, node->GetName());
        // An empty object goes too, but there was nothing in it that could count as lost.
        if (!object->IsFlagSet(OBJECT_EMPTY)) {
            if (object->GetKindOf() == OBJECT_CURVE) NoteLoss(EXPORT_REMOVE_CURVES, LoadStringW(TEXT_CURVES));
            if (node->IsFlagSet(NODE_HIDDEN)) m_losses.Note(ELoss::OfOldFile, TEXT_HIDDEN);
        }
        // As a group it still places the nodes below it; without any it goes with the empty groups.
        node->SetObject(new C3DGroup);
        // Run reads this flag further down, so the group left here is cleaned away even if nobody
        // asked for clean groups.
        m_options.m_flags |= EXPORT_CLEAN_GROUPS;
    }
}

void CExportPreparation::RemoveChannels(C3DSceneNode& node, C3DGeomObject& object) {
    const auto remove = [&](unsigned flag, _Channel3DType type, unsigned text) {
        // Without the flag there is no channel to look at, and the rest is skipped.
        CChannel* channel = IsSet(flag) ? object.GetChannels()->GetChannelByIndex(0, type, true) : nullptr;
        if (!channel) return;
        // Name and kind of content are asked before the removal, after which the channel may no
        // longer exist.
        const CString name = channel->GetTypeString();
        const bool isToldOtherwise = SaysOnlyAngle(*channel);
        object.GetChannels()->RemoveChannels(type, 0, true);
        Log(text, node.GetName());
        // Normals that say no more than the smooth angle are removed and logged, but not noted as
        // a loss.
        if (!isToldOtherwise) NoteLoss(flag, name);
    };
    remove(EXPORT_REMOVE_UV, CHANNEL_UVW, TEXT_REMOVING_UV);
    remove(EXPORT_REMOVE_VERTEX_COLORS, CHANNEL_VC, TEXT_REMOVING_COLORS);
    remove(EXPORT_REMOVE_NORMALS, CHANNEL_SPEC_NORMAL, TEXT_REMOVING_NORMALS);
    // The weights are only reported here. They stay in the scene, where a writer that doesn't know
    // them passes them over.
    if (object.GetChannels()->GetChannelByIndex(0, CHANNEL_WEIGHT, true) && !m_options.m_keepsWeights)
        m_losses.Note(ELoss::OfScene, TEXT_WEIGHTS);
    if (!IsSet(EXPORT_KEEP_BACK_MATERIALS | EXPORT_UPDATE) && HasOtherBacks(m_scene, object))
        m_losses.Note(ELoss::OfScene, TEXT_BACKS);
    const auto isSmoother = [](unsigned face) { return (face & FACE_SUBDIVIDED) != 0; };
    // A patch counts as a cage only if Run converts it in neither way; another object does as soon
    // as one of its faces is flagged as subdivided.
    const bool isCage = object.GetKindOf() == OBJECT_PATCH
                            ? !IsSet(EXPORT_SUBDIVIDE_PATCHES | EXPORT_UNSUBDIVIDED_PATCHES)
                            : object.GetFaceList() && std::ranges::any_of(object.GetFaceList()->GetFlags(), isSmoother);
    if (isCage && !m_options.m_keepsSubdivision) m_losses.Note(ELoss::OfScene, TEXT_SUBDIVISION);
}

/// Without coordinates a texture would give the whole surface one of its colours. A format that holds none may still
/// store the textures' names.
void CExportPreparation::RemoveTextures() {
    // Goes on only where the user chose to drop the coordinates and the format didn't force it.
    if (!IsSet(EXPORT_REMOVE_UV) || m_options.m_forcedFlags & EXPORT_REMOVE_UV) return;
    bool isAnyRemoved = false;
    // The |= calls RemoveTextures for every material; with || the calls would stop after the first
    // success.
    for (C3DMaterial* material : WalkMaterials(m_scene)) isAnyRemoved |= material->RemoveTextures();
    if (isAnyRemoved && IsSet(EXPORT_UPDATE)) // which leaves the materials of its file as they are
        m_options.AddLogInfo(IoLogInfo::warning, LoadStringW(TEXT_UPDATE_KEEPS_TEXTURES));
}

void CExportPreparation::CleanObject(C3DGeomObject& object) {
    if (C3DFaceList* faces = object.GetFaceList();
        faces && faces->HasBackFaceMaterials() && !IsSet(EXPORT_KEEP_BACK_MATERIALS)) {
        // The face list may be shared with the original, so the object gets its own before the
        // change. The list is then fetched again, because the pointer above may still be the
        // shared one.
        object.OwnContent();
        object.GetFaceList()->RemoveBackFaceMaterials();
    }
    // Asked first, because cleaning gives the object its own content, and a mesh in good order can
    // stay shared.
    if (NeedsCleaning(object)) object.Clean();
    object.CleanChannels();
    AddMissingLists(object); // not before, or the cleaning would take points without faces
}

void CExportPreparation::PinProjectedTextures() {
    // The format would create coordinates by default and the user has switched that off; then none
    // are made for projected textures either.
    const bool isDeclined = m_options.m_defaultFlags & EXPORT_GENERATE_UV && !IsSet(EXPORT_GENERATE_UV);
    // The :: reaches the free function, which the name of this method hides.
    if (!isDeclined && !IsSet(EXPORT_REMOVE_UV) && ::PinProjectedTextures(m_scene, !IsSet(EXPORT_GENERATE_UV)))
        Log(TEXT_CREATING_UV);
}

void CExportPreparation::ConvertToGlobalCoordinates() {
    // A model that was moved for the sake of its decimals alone has no pivots.
    const C3DTVector<float> origin = m_scene.GetRoot()->GetKeyNbr() > 0 ? C3DTVector<float>() : GetFarOrigin(m_scene);
    // The far origin is taken out first, so that it alone doesn't make a node look moved in the
    // loop below.
    MoveScene(m_scene, -origin);
    bool isMoved = m_scene.GetRoot()->GetKeyNbr() > 0;
    for (const auto& [node, object] : WalkNodes(m_scene)) {
        isMoved |= node->GetKeyNbr() > 0;
        C4x4TMatrix<float> matrix;
        node->GetNodeLocalTM(0, matrix);
        if (!matrix.IsIdentity()) m_losses.Note(ELoss::OfOldFile, TEXT_PIVOTS);
    }
    if (!isMoved) return;
    const bool addsOrigin = m_options.m_addsFarOrigin && origin != C3DTVector<float>();
    // Without a writer that adds the origin itself, it has to go into the points. Near 4,500,000
    // single precision goes in steps of 0.5, and ReportLostDecimals notes such a loss.
    if (!addsOrigin) {
        MoveScene(m_scene, origin);
        ReportLostDecimals(m_scene, m_options);
    }
    PinProjectedTextures();
    m_scene.ConvertToGlobalCoordinates();
    Log(TEXT_TO_GLOBAL_COORDINATES, m_scene.GetRoot()->GetName());
    // Only after the matrices have gone into the points, which thus stay small and keep their
    // decimals; the origin lies outside them for the writer to add.
    if (addsOrigin) MoveScene(m_scene, origin);
}

/// While the surface is whole, since normals tear no points themselves. Exchanged axes would turn them.
void CExportPreparation::WorkOutNormals() {
    // One mesh of all has no place for their angles.
    const bool joins = IsSet(EXPORT_CONCATENATE) && HoldsNormals() && m_scene.GetNodeNbr(nullptr, OBJECT_GEOMETRY) > 1;
    if (!joins && !IsSet(EXPORT_DISCONNECT_SEAMS)) return;
    std::vector<C3DGeomObject*> flat;
    const CChannel* smooth = nullptr;
    for (const auto& [node, object] : WalkObjects()) {
        if (!object->GetFaceList()) continue;
        CompleteNormals(*object, m_scene);
        // An object that still has no normals after CompleteNormals is remembered as flat. Of the
        // others, the last one's channel serves as the pattern for what the flat ones get.
        if (const CChannel* normals = object->GetChannels()->GetSpecNormalChannel())
            smooth = normals;
        else
            flat.push_back(object);
    }
    // If all objects are flat, none needs normals: the gaps that the loop below fills arise only
    // between the two sorts.
    if (!joins || !smooth) return;
    for (C3DGeomObject* object : flat) { // or writers would fill the gaps with smooth normals
        // With an angle of 0 no edge is smoothed, so the normals worked out below are those of the
        // flat faces.
        object->SetSmoothAngle(0);
        // It says no more than the others do, so that nothing more counts as lost.
        auto* normals = static_cast<CSpecNormalChannel*>(smooth->Copy(CChannel::COPY_ID | CChannel::COPY_NO_LISTS));
        object->AddChannel(normals);
        CompleteNormals(*normals, *object, m_scene);
    }
}

void CExportPreparation::CutFaces() {
    // The largest face that may stay: with quads allowed, one of four corners is left and one of
    // five is cut.
    const size_t mostCorners = IsSet(EXPORT_TRIANGULATE) ? 3 : 4;
    for (const auto& [node, object] : WalkObjects()) {
        if (!object->GetFaceList() || object->IsTriangular()) continue;
        // Large faces are looked for before anything is changed, so an object without them keeps
        // sharing its mesh.
        std::vector<unsigned> large;
        for (int face = 0; face < object->GetFaceNbr(); face++)
            if (object->GetFaceList()->GetCorners(face).size() > mostCorners) large.push_back(face);
        if (large.empty()) continue;
        // The parts meet their neighbours at other angles. What is to be torn has got its normals.
        if (HoldsNormals() && !IsSet(EXPORT_DISCONNECT_SEAMS)) CompleteNormals(*object, m_scene);
        // The flags are set in the face list, which the original may share, so the object needs
        // its own first.
        object->OwnContent();
        object->GetFaceList()->SetFacesFlags(kToBeCut, false);
        for (const unsigned face : large) object->GetFaceList()->SetFaceFlags(face, kToBeCut, true);
        if (object->Triangulate(CHANNEL_ALL, kToBeCut)) Log(TEXT_TRIANGULATING, node->GetName());
    }
}

/// Whether textures of one material have different coordinates.
bool CExportPreparation::UsesSeveralSets(const C3DGeomObject& object) const {
    for (const C3DMaterial* material : WalkMaterials(m_scene, object)) {
        // Starts anew with each material, since different materials may well use different sets.
        // Within one, maps whose set isn't found are passed over: sets A, none, B still give true.
        const CChannel* first = nullptr;
        for (const CMaterialMap* map : WalkMaps(*material)) {
            const CChannel* channel = object.GetChannelByID(map->GetChannelID(), CHANNEL_UVW);
            if (first && channel && channel != first) return true;
            if (!first) first = channel;
        }
    }
    return false;
}

void CExportPreparation::UnifyChannels() {
    for (const auto& [node, object] : WalkObjects()) {
        // Asked before the sets are unified, since afterwards the difference may be gone and the
        // loss would go unnoticed.
        if (UsesSeveralSets(*object)) m_losses.Note(ELoss::OfMaterials, TEXT_OTHER_PLACES);
        if (object->GlobalizeChannels(&m_scene, true) != unsigned(-1)) Log(TEXT_UNIFYING_UV, node->GetName());
    }
}

/// One mesh of all has room for a single set, so each object brings only the one that it shows.
void CExportPreparation::KeepShownCoordinates() {
    for (const auto& [node, object] : WalkObjects()) {
        CDependentChannels& channels = *object->GetChannels();
        // The set that the object shows as a whole comes first, and the first set there is stands
        // in if that one isn't found. An object with no set at all is left alone.
        const CChannel* shown = object->GetChannelByID(object->GetGlobalUVWChannel(), CHANNEL_UVW);
        if (!shown) shown = channels.GetChannelByIndex(0, CHANNEL_UVW, true);
        if (!shown) continue;
        // Objects whose material uses several sets are left to UnifyChannels, which notes them in
        // its own words.
        if (channels.GetChannelsNumber(CHANNEL_UVW, true) > 1 && !UsesSeveralSets(*object))
            m_losses.Note(ELoss::OfScene, TEXT_SECOND_COORDINATES);
        // From the end to the start, because removing a channel moves those behind it to lower
        // indexes.
        for (int i = channels.GetSize(); i-- > 0;)
            if (channels[i]->GetType() == CHANNEL_UVW && channels[i] != shown) channels.RemoveChannelByIndex(i);
    }
}

/// Hidden objects that are still here are wanted, also where they can't stay hidden.
void CExportPreparation::ShowHidden() {
    // By nodes again, because hiding is a flag of the node and not of the object it shows.
    for (const auto& [node, object] : WalkGeometry(m_scene)) {
        if (node->IsFlagSet(NODE_HIDDEN)) m_losses.Note(ELoss::OfScene, TEXT_HIDING);
        node->SetFlag(NODE_HIDDEN, false);
    }
}

void CExportPreparation::Concatenate() {
    if (IsSet(EXPORT_GLOBAL_CHANNELS)) KeepShownCoordinates();
    // Counted before the merging, which leaves too little to tell what there was.
    const bool joins = m_scene.GetNodeNbr(nullptr, OBJECT_GEOMETRY) > 1;
    if (joins) m_losses.Note(ELoss::OfOldFile, TEXT_DIVISION);
    const bool hasCurves = m_scene.GetNodeNbr(nullptr, OBJECT_CURVE) > 0; // one mesh has no place for lines

    // Formats without normals need an angle that fits all objects.
    const bool fitsAngle = joins && m_options.m_forcedFlags & EXPORT_REMOVE_NORMALS;
    // These normals are there for a while only: they carry each object's own angle through the
    // merging. Without them, a flat object and a smooth one would meet in one mesh with nothing
    // left to tell them apart.
    if (fitsAngle)
        for (const auto& [node, object] : WalkObjects())
            if (object->GetFaceList()) {
                auto* normals = new CSpecNormalChannel;
                object->AddChannel(normals);
                CompleteNormals(*normals, *object, m_scene);
            }
    if (m_scene.Concatenate(nullptr, fileStripPath(m_options.m_fileName), nullptr, true, nullptr, false) && hasCurves)
        m_losses.Note(ELoss::OfScene, TEXT_CURVES);
    if (fitsAngle) {
        // Reads the normals of the joined mesh, so it has to run before they are removed below;
        // the format couldn't hold them.
        FitSmoothAngles(m_scene);
        for (const auto& [node, object] : WalkObjects())
            object->GetChannels()->RemoveChannels(CHANNEL_SPEC_NORMAL, 0, true);
    }
    Log(TEXT_CONCATENATING);
}

bool CExportPreparation::FitsLimits() {
    // A limit of -1 means none. A count equal to the limit still fits: with 65535, only 65536 is
    // too many.
    const auto exceeds = [](int count, int limit) { return limit != -1 && count > limit; };
    for (const auto& [node, object] : WalkObjects()) {
        const bool points = exceeds(object->GetPointNbr(), m_options.m_maxPoints);
        // Goes on to the next object after a failure, so the log names all that are too large. If
        // one exceeds both limits, the points are reported.
        if (!points && !exceeds(object->GetFaceNbr(), m_options.m_maxFaces)) continue;
        m_options.m_exceedsLimits = true;
        m_options.AddLogInfo(IoLogInfo::error,
                             FormatString(points ? TEXT_TOO_MANY_POINTS : TEXT_TOO_MANY_FACES, node->GetName(),
                                          points ? m_options.m_maxPoints : m_options.m_maxFaces));
    }
    return !m_options.m_exceedsLimits;
}

void CExportPreparation::MatchMaterials() {
    CHashMap<unsigned, unsigned> used;
    m_scene.GetMaterials(nullptr, used);
    // A curve names its material itself. Without this count that material could be taken for
    // unused and removed below.
    for (const auto& [node, object] : WalkObjects())
        if (const auto* curve = ObjectAs<C3DCurve>(object)) used[curve->GetMaterialID()]++;
    if (!IsSet(EXPORT_KEEP_MATERIALS)) {
        // Collected first and removed afterwards, so that the walk doesn't go over a table that is
        // losing entries.
        std::vector<unsigned> unused;
        for (const C3DMaterial* material : WalkMaterials(m_scene))
            if (const unsigned id = material->GetMaterialID(); !used.IsFound(id)) unused.push_back(id);
        for (const unsigned id : unused) m_scene.GetMaterialTable().RemoveMaterial(id);
    }
    for (const auto& [id, users] : used) {
        // Faces without a material get none made for them.
        if (id == C3DFaceList::kNoMaterial) continue;
        C3DMaterial* material = m_scene.GetMaterialByID(id);
        // A material that exists is left alone, except number 0 as long as it has the parameters
        // of a new one: that one is treated like one made here.
        if (material && (id != 0 || !material->HasSameParameters(C3DMaterial()))) continue;
        // The faces refer to a number that has no material, so one is created under it and writers
        // find an entry for each number in use.
        if (!material) material = m_scene.CreateNewMaterial(id);
        material->SetSpecularColor(0, {0, 0, 0}); // nothing has said that it shines
        material->SetSpecularFactor(0, 0);
    }
}

template <class Named>
void CExportPreparation::Rename(Named& owner, const CString& name, unsigned text, unsigned rule, bool isMadeUp) {
    // A copy, because SetName replaces the text and the old name is still needed after it.
    const CString old = owner.GetName();
    if (name == old) return;
    Log(text, old, name);
    owner.SetName(name);
    if (old.IsEmpty() || isMadeUp) return; // nobody misses it
    if (LosesLetters(rule, old)) m_losses.Note(ELoss::OfNames, old);
    m_losses.Note(ELoss::OfOldFile, TEXT_NAMES);
}

void CExportPreparation::ChangeNames() {
    const CFilterOfDoubledGroups doubledGroups; // one of the two would need another name
    // Before the names are worked out, so that the mesh can keep the name it shared with its
    // group.
    m_scene.DeleteNodes(nullptr, &doubledGroups);

    const unsigned objectRule = m_options.m_objectNameRule, materialRule = m_options.m_materialNameRule;
    CHashTable<CString> usedByNodes, usedByMaterials;
    // All names are settled before the first node is renamed, so that a new name can't collide
    // with an old one that is still to change.
    const auto nodeNames = GetUniqueNodeNames(
        m_scene, usedByNodes,
        [&](const C3DSceneNode& node) {
            return ApplyNameRule(objectRule, node.GetName(), node.GetBaseObject()->GetTypeString());
        },
        int(objectRule & NAME_RULE_LENGTH), true);
    // The map holds the nodes that the scene had when it was built; none may be added in between,
    // or at() throws.
    for (const auto& [node, object] : WalkNodes(m_scene))
        Rename(*node, nodeNames.at(node), TEXT_OBJECT_RENAMED, objectRule);

    std::vector<C3DMaterial*> materials;
    std::vector<CString> names;
    for (C3DMaterial* material : WalkMaterials(m_scene)) {
        const CString& name = material->GetName();
        const unsigned format = material->GetExtras().format;
        // A material that goes back to a writer of its own format keeps its name as it is, past
        // the rules, if it is the first to use it. Of two called "steel" the first is done here
        // and the second goes on to get another name.
        if (format && format == m_options.m_extrasFormat && !name.IsEmpty() && usedByMaterials.Insert(name)) continue;
        materials.push_back(material);
        names.push_back(ApplyNameRule(materialRule, name, LoadStringW(TEXT_MATERIAL)));
    }
    // After the walk, when the names kept above are all in the table. The others give way to them,
    // also those that came earlier.
    names = GetUniqueNames(usedByMaterials, std::move(names), int(materialRule & NAME_RULE_LENGTH), true);
    for (size_t i = 0; i < materials.size(); i++) {
        // A material with extras is noted by name even where its letters survive.
        if (materials[i]->GetExtras().format && names[i] != materials[i]->GetName())
            m_losses.Note(ELoss::OfNames, materials[i]->GetName());
        Rename(*materials[i], names[i], TEXT_MATERIAL_RENAMED, materialRule, materials[i]->GetMaterialID() == 0);
    }
}

void CExportPreparation::NoteLostExtras() {
    for (const C3DMaterial* material : WalkMaterials(m_scene)) {
        const CMaterialExtras& extras = material->GetExtras();
        // A writer of the same format can put these statements back, so they aren't lost.
        if (extras.format == m_options.m_extrasFormat) continue;
        // Arguments that begin with a dash are shown with the keyword, so "key" with "-x 2" is
        // noted as "key -x 2"; otherwise the keyword alone says enough.
        for (const auto& [keyword, arguments, file] : extras.statements)
            if (!keyword.IsEmpty())
                m_losses.Note(ELoss::OfMaterials, arguments.Find(L'-') == 0 ? keyword + L" " + arguments : keyword);
    }
}

// Returns false if an object exceeds the limits or no geometry is left, each with an error in the
// log. The scene may then be half prepared, so the caller has to drop it.
bool CExportPreparation::Run() {
    StandUpright();
    ConvertUnit();
    RemoveObjects();
    // While the normals are still there, since the angles that take their place are fitted to
    // them.
    if (IsSet(m_options.m_forcedFlags & EXPORT_REMOVE_NORMALS)) FitSmoothAngles(m_scene);
    GiveUpNormals(m_scene, IsSet(EXPORT_REMOVE_NORMALS));
    // Before the patches are converted, because RemoveChannels asks whether an object is still a
    // patch.
    for (const auto& [node, object] : WalkObjects()) RemoveChannels(*node, *object);
    RemoveTextures();
    if (IsSet(EXPORT_SUBDIVIDE_PATCHES | EXPORT_UNSUBDIVIDED_PATCHES)) {
        CPatchConverter converter(!IsSet(EXPORT_UNSUBDIVIDED_PATCHES), m_options);
        m_scene.ConvertToType(nullptr, &converter);
    }
    // After the conversion, so that the polygons made from patches are cleaned as well.
    for (const auto& [node, object] : WalkObjects()) CleanObject(*object);
    RemoveObjects(); // cleaning may have left nothing of one
    if (IsSet(EXPORT_GLOBAL_COORDINATES)) ConvertToGlobalCoordinates();
    if (IsSet(EXPORT_GROUP_CHILDREN)) m_scene.MakeGroupForChilds(nullptr);
    if (IsSet(EXPORT_CLEAN_GROUPS)) m_scene.CleanGroups(true);
    if (IsSet(EXPORT_REMOVE_GROUPS)) m_scene.RemoveGroups();
    if (IsSet(EXPORT_GENERATE_UV) && m_scene.GenerateUVW()) Log(TEXT_CREATING_UV);
    // Before faces are cut and axes exchanged: the normals are worked out on the surface as it
    // was.
    WorkOutNormals();
    if (IsSet(EXPORT_TRIANGULATE | EXPORT_QUADRANGULATE)) CutFaces();
    m_scene.OrientScene(m_options.m_upAxis, false);
    m_scene.SwapCoordinates(m_options.m_swap);
    if (IsSet(EXPORT_CONCATENATE)) PinProjectedTextures();
    // An update leaves the materials of its file as they are.
    if (!m_options.m_keepsTextureTransforms && !IsSet(EXPORT_UPDATE) &&
        !ApplyTextureTransforms(m_scene, IsSet(EXPORT_GLOBAL_CHANNELS), m_options.m_extrasFormat))
        m_losses.Note(ELoss::OfMaterials, TEXT_OTHER_PLACES);
    // Before Concatenate, whose KeepShownCoordinates then picks the set that this made the
    // object's global one.
    if (IsSet(EXPORT_GLOBAL_CHANNELS)) UnifyChannels();
    if (m_options.ShowsHidden()) ShowHidden();
    if (IsSet(EXPORT_CONCATENATE)) Concatenate();
    if (IsSet(EXPORT_DISCONNECT_SEAMS))
        for (const auto& [node, object] : WalkObjects())
            if (object->DisconnectBorderFaces(CHANNEL_UVW | CHANNEL_VC, kDisconnectedPoint, kDisconnectedFace))
                Log(TEXT_SPLITTING_UV, node->GetName());
    // Only here do the counts stand, since cutting, joining and splitting at seams all change
    // them.
    if (!FitsLimits()) return false;
    // After the joining, so that materials are matched to the faces and curves that will be
    // written.
    MatchMaterials();
    if (IsSet(EXPORT_MOVE_TEXTURES) && !IsSet(EXPORT_UPDATE)) CopyTextures(m_scene, m_options);
    // Near the end, because joining names meshes and MatchMaterials may have created nameless
    // materials; both have to be unique too.
    if (IsSet(EXPORT_UNIQUE_NAMES) || m_options.m_objectNameRule || m_options.m_materialNameRule) ChangeNames();
    NoteLostExtras();
    if (HasGeometry(m_scene)) return true; // some objects are empty in the source
    m_options.AddLogInfo(IoLogInfo::error, // and what it had, which tells why
                         Join({LoadStringW(TEXT_NO_OBJECT_TO_SAVE), m_losses.GetSentence(false)}, L" "));
    return false;
}

}

C3DScene* C3DScene::InitExport(CSceneExportOptions& options) {
    // The options hold one copy at most, so the one from an earlier export goes first.
    ReleaseExport(options);
    C3DScene* prepared = this;
    // In place, the steps change this scene itself and the changes remain, even when the
    // preparation fails.
    if (!(options.m_flags & EXPORT_IN_PLACE)) {
        CSharingObjectCreator creator;
        // The options own the copy. The caller uses the returned scene but doesn't delete it, and
        // it is gone after ReleaseExport.
        prepared = options.m_exportCopy = Copy(0, nullptr, &creator);
    }
    if (InitExport(options, prepared)) return prepared;
    ReleaseExport(options);
    return nullptr;
}

bool C3DScene::InitExport(CSceneExportOptions& options, C3DScene* scene) {
    options.m_exceedsLimits = false;
    // A missing scene ends in false before a preparation is made.
    return scene && CExportPreparation(*scene, options).Run();
}

// The pointer is cleared before the copy is deleted, so a second call finds nothing to delete. For
// an export in place it is null, and the user's scene stays.
void C3DScene::ReleaseExport(CSceneExportOptions& options) { DeleteMe(std::exchange(options.m_exportCopy, nullptr)); }
