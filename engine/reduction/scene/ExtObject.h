#pragma once

#include "3dzor/scene/objects/ObjectKinds.h"
#include "engine/reduction/contraction/MeshReduction.h"
#include "engine/reduction/levels/ContractionRecorder.h"
#include "engine/reduction/levels/SceneShares.h"
#include "engine/reduction/levels/SizeMode.h"
#include "engine/reduction/workmesh/OptimizeMode.h"

#include <functional>
#include <memory>

class C3DSceneNode;
class CMultiresolutionObject;
class CSceneOptimizer;

/// A polygon mesh that can be reduced. It keeps the mesh it was given (the initial parts) and shows either that or what
/// the last reduction made of it. A new mesh or a changed setting takes the reduction back.
class C3DExtObject : public C3DObject {
    DECLARE_SERIAL(C3DExtObject)
public:
    C3DExtObject() = default;
    /// Takes over the caller's references.
    C3DExtObject(C3DPointList* points, C3DFaceList* faces, CDependentChannels* channels);

    /// The new part also becomes the initial one.
    void SetFaceList(C3DFaceList* faces, bool release = true) override;
    void SetPointList(C3DPointList* points, bool release = true) override;
    void SetChannels(CDependentChannels* channels, bool release = true) override;

    /// Attaches the object to who reduces the scene and to the node that shows it. It stays with its first optimizer
    /// for as long as that lives.
    void SetOptimizer(CSceneOptimizer& optimizer, C3DSceneNode* node);
    C3DSceneNode* GetNode() const { return m_node; }

    // Settings. Setters bring values into range and tell whether something changed that matters to a reduction.

    /// Takes over a whole word: one border level (the old one when it has none), and levels only for what there is.
    bool SetOptimizeMode(int mode, bool = true);
    /// Changes one option or the level of one feature.
    bool SetOptimizeMode(OPTIMIZE_MODE option, bool on);
    int GetOptimizeMode() const { return int(m_features.mode); }
    /// See OPTIMIZE_EXT_KEEP_ORDER. Bits are only ever added.
    bool SetOptimizeExtMode(int bits, bool = true);
    int GetOptimizeExtMode() const { return m_extendedMode; }

    // Tolerances that the mode doesn't use read as -1.
    bool SetUVWTolerance(float tolerance);
    float GetUVWTolerance() const { return IsKept(OPTIMIZE_KEEP_UV) ? m_features.textureTolerance : -1; }
    bool SetVCTolerance(int tolerance);
    int GetVCTolerance() const { return IsKept(OPTIMIZE_KEEP_VC) ? m_features.colourTolerance : -1; }
    bool SetNormalThreshold(double radians);
    double GetNormalThreshold() const { return IsKept(OPTIMIZE_KEEP_NORMALS) ? m_features.normalThreshold : -1; }
    bool SetSymetryTolerance(float tolerance);
    float GetSymetryTolerance() const { return m_features.symetryTolerance; }
    /// The error above which nothing is contracted, -1 for none: the sum of the squared distances from the merged point
    /// to the planes of the faces it stands for.
    bool SetConstraintRatio(float highestCost);
    float GetConstraintRatio() const { return m_constraintRatio; }
    /// Below which share of the scene this object starts to shrink, see CSceneOptimizer.
    void SetProgressiveThreshold(double threshold);
    double GetProgressiveThreshold() const { return m_progressiveThreshold; }
    /// Lets the faces of a material be reduced, as they are at first, or not.
    bool SelectMaterial(unsigned id, bool select);
    bool SelectAllMaterials();
    const CHashTable<unsigned>& GetExcludedMaterials() const { return m_features.excludedMaterials; }

    bool ContainMaterialFrontier() const;
    bool ContainUVWInfo() const { return HasInitialChannel(CHANNEL_UVW); }
    bool ContainVCInfo() const { return HasInitialChannel(CHANNEL_VC); }
    bool ContainNormalInfo() const { return HasInitialChannel(CHANNEL_SPEC_NORMAL); }
    /// Edges whose mirror image is an edge, too; 0 when no symmetry is kept.
    int GetSymetricPairsNumber() const;
    int GetEdgesNumber() const; ///< before the reduction
    /// False when symmetry is asked for and no point has a partner across the plane.
    bool CanKeepSymetry();

    // Reduction

    /// Makes the working mesh unless there is one; all that needs it calls this. False without a mesh, when the node is
    /// not to be reduced, or when the question, asked between the steps, was answered with true.
    bool Prepare(const std::function<bool()>& isCancelled = {});
    /// Reduces, or restores, the mesh to a share of what may go or to a number of faces or points. Returns how many are
    /// gone; there may be fewer than asked for when something has to stay. After a cancel all is as before.
    int Optimize(double size, bool& cancelled, unsigned sizeMode);
    /// Does the work of Optimize beforehand, for several objects side by side. False when told to stop.
    bool OptimizeAhead(double size, unsigned sizeMode, const CMeshReduction::CProgress& goOn);
    /// How the surface moves, as far as reductions have been worked out.
    CMovementCurve GetMovementCurve();
    /// What may go, 0 when the node is not to be reduced.
    int GetInitialRemovableFacesNumber();
    /// At how many edges more than before the result touches itself, if the mesh was closed.
    size_t CountNewTouchingEdges() const;
    int GetInitialRemovablePointsNumber();
    int GetRemovedFacesNumber() const { return int(m_result.level.facesRemoved); }
    int GetRemovedPointsNumber() const { return int(m_result.level.contractions); }
    /// All faces, or points, before the reduction; larger faces count as the triangles they are split into.
    int GetElementNumber(bool points);
    /// Faces and points that were merged away before the reduction. A share is one of the mesh with them, until the
    /// mesh changes again.
    void SetMerged(const CElementCount& merged) { m_merged = merged; }
    const CElementCount& GetMerged() const { return m_merged; }
    /// How many faces, or points, a share leaves.
    double GetShareSize(double ratio, bool points);
    /// Forgets what was reduced; the mesh that is shown stays.
    void InvalidateOptimization();
    /// Goes back to the initial mesh, of which nothing is removed.
    void ResetOptimization();
    /// The result becomes the initial mesh, unless the optimizer keeps originals.
    void ApplyOptimization();
    /// Goes back to an earlier result of Optimize.
    struct CResult {
        CMeshParts parts; ///< empty while it is the initial mesh
        CContractionLog::CLevel level;
    };
    const CResult& GetResult() const { return m_result; }
    void SetResult(const CResult& result);

    /// All levels in one object, of which the caller gets the only reference; null when there is nothing to reduce or
    /// the user cancelled. The reduction must have been recorded.
    CMultiresolutionObject* GetMultiresolutionObject(bool& cancelled);
    /// Gives the object that shows these levels the initial mesh, with its larger faces whole. Does nothing unless they
    /// are at full detail and made of that mesh.
    void RestoreFaces(const CMultiresolutionObject& levels, C3DGeomObject& shown) const;
    /// All levels as data, which SetMultiresolutionData can give to the mesh as it was before the reduction, if the
    /// extended mode has asked for that in time. False when there is nothing to store.
    bool GetMultiresolutionData(CCustomData& data);
    /// Null when the data is damaged or belongs to another mesh. Unless the mask is 0, the bits of the mode outside it
    /// are ignored.
    static CMultiresolutionObject* SetMultiresolutionData(const C3DObject& mesh, std::span<const std::byte> data,
                                                          unsigned modeMask);

    // Display

    /// Chooses what is shown; tells whether it was the reduced mesh before.
    bool PrepareDisplayedObject(bool showOptimized);
    /// Between these two, the initial parts are shown and may be edited.
    void BeginModifyInitialObject();
    void EndModifyInitialObject(bool modified);
    /// Marks the faces that are left out of the reduction, until the mesh or a setting changes.
    void ShowSelectedFaces(bool show);

protected:
    ~C3DExtObject() override = default;
    friend struct RuntimeClassOf<C3DExtObject>;

private:
    bool IsKept(unsigned feature) const { return (m_features.mode & feature) != 0; }
    bool HasInitialChannel(_Channel3DType type) const;
    template <class T> bool Change(T& setting, T value, bool matters = true);
    CSceneOptimizer* GetOptimizer() const { return m_optimizer.lock().get(); }
    bool AskForCancel() const;
    bool CanOptimize() const;
    /// What the object has been given, or what an edit has left, becomes the initial mesh.
    void TakeUpMesh();
    /// Forgets the reduction, its result and the marks; leaves what is shown to the caller.
    void ForgetResult();
    bool IsRecorded() const;
    void CleanInitialMesh();
    CWorkMesh SplitLargeFaces();
    CMeshParts GetSplitFaces(C3DFaceList& faces, _FACE_PROPERTIES selection) const;
    void BeginReduction(CWorkMesh work);
    size_t GetNumberToRemove(double size, unsigned sizeMode);
    bool Reduce(size_t toRemove, bool countsPoints);
    CMeshParts MakeResult(const CContractionLog::CLevel& level) const;
    CMovementCurve MakeCurve(const CContractionLog::CLevel& level, bool isComplete);
    CRef<CMultiresolutionObject> MakeLevels(ERecordUse use, bool& cancelled);
    void TakeOverEdit();
    void Show(const CMeshParts& parts);
    void ShowChosen(bool showOptimized);

    CMeshParts m_initial;
    CMeshParts m_triangles; ///< what is reduced: the initial parts, or these with larger faces split
    CResult m_result;

    CFeatureSettings m_features;
    int m_extendedMode = 0;
    float m_constraintRatio = -1;
    double m_progressiveThreshold = 1;

    std::weak_ptr<CSceneOptimizer> m_optimizer;
    C3DSceneNode* m_node = nullptr; // not owned
    int m_modifyCount = 0;
    bool m_isMarked = false; ///< by ShowSelectedFaces

    std::unique_ptr<CMeshReduction> m_reduction; ///< null until prepared
    bool m_isCleaned = false;                    ///< the reduction is one of a mesh that records can be made of
    int m_removableFaces = 0, m_removablePoints = 0, m_allPoints = 0;
    CElementCount m_merged;
};
