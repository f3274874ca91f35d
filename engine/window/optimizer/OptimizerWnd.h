#pragma once

#include "3dzor/viewer/render/DrawSceneMaker.h"
#include "engine/window/common/BackgroundWork.h"
#include "engine/window/optimizer/ModelLevels.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QEventLoop>

class CLevelPanel;
class CModelView;
class COmbrevaxSheet;
class CSaveResultDlg;

enum _OPTIMIZER_FLAGS : unsigned {
    OPTIMIZER_SPLASH = 0x1,
    OPTIMIZER_SAVES = 0x2, ///< the window writes the result itself
    // What StartOptimizer adds: the optimizer's flags of these names.
    OPTIMIZER_OWNS_SCENE = 0x100,
    OPTIMIZER_NEW_SCENE = 0x200,
};

/// The window in which the user sees a model, has its levels computed and chooses one. Call `InitScene`, `Create` and
/// `DoModal` in this order.
class COptimizerWnd : public CCustomFrameWnd {
    Q_OBJECT
public:
    enum EResult { kApplied = 0, kCancelled = 1 };

    COptimizerWnd();
    ~COptimizerWnd() override;

    /// Takes over the caller's reference to a scene of engine objects, and gives it the file's name.
    void InitScene(C3DScene* scene, const CFileNameSpec& file, unsigned flags);
    /// Shows the window until the user applies or cancels. The ratio is the first level that is shown.
    int DoModal(float ratio);
    int GetModalResult() const { return m_result; }

    // Once it is created:
    COmbrevaxSheet& GetSheet() { return *m_sheet; }
    /// What was noticed, and left out, when the model's file was read.
    void SetRemarks(const CString& remarks);

protected:
    bool OnCreate() override;
    void OnDestroy() override;
    bool InitMenu(CCustomMenu* menu) override;
    void closeEvent(QCloseEvent* event) override;

private:
    /// The view with the panel below it, and the sheet beside both.
    void LayOut();
    /// False when the user wants to go on with a texture that was changed.
    bool CloseViewers();
    void OnRecipeChanged();
    void CountSymetricEdges();
    void Compute();
    void StopComputing();
    void ShowProgress();
    void EndProgress();
    bool ReceiveProgress(unsigned message, const OmbrevaxProgressInfo& info);
    void EndCompute(bool hasLevels, const CString& failure);
    bool IsComputing() const { return m_work.IsRunning() && !m_work.IsCancelled(); }
    bool HasLevels() const { return m_computed == m_recipe; }
    void SetLevel(const CLevel& level);
    /// Brings sheet, panel and view into line with whether there are levels; the message is for when there are none.
    void ShowState(const CString& message);
    void FollowPreferences();
    /// Those of the model's file and, once there are levels, the warnings about these.
    void ShowRemarks();
    void ShowScene();
    std::shared_ptr<const CDrawScene> DrawOriginal();
    std::shared_ptr<const CDrawScene> DrawLevel();
    void ShowTitle(std::optional<double> share);
    void Apply();
    bool Save();
    /// Of a save, but for the losses that the user has accepted.
    void TellRemarks(const CString& file, const CSceneExportOptions& options, const CString& ofResult,
                     const CString& losses);
    bool AcceptsLosses(const CString& file, C3DScene& result, CSceneExportOptions& options, CString& losses);

    CRef<C3DScene> m_scene; // until the sheet has it
    CString m_file, m_remarks, m_missingPictures;
    unsigned m_flags = 0;
    EResult m_result = kCancelled;
    QEventLoop m_loop;

    CModelView* m_view = nullptr;
    CLevelPanel* m_panel = nullptr;
    COmbrevaxSheet* m_sheet = nullptr;
    CSaveResultDlg* m_saveDialog = nullptr; // after a save that failed

    CLevelRecipe m_recipe;                  // as the sheet has it
    std::optional<CLevelRecipe> m_computed; // of the levels that there are
    CLevel m_level;
    CDrawSceneMaker m_maker;
    std::shared_ptr<const CDrawScene> m_drawnOriginal, m_drawnLevel; // null while out of date

    std::atomic<double> m_progress = 0;
    QTimer m_progressTimer, m_restTimer;
    CBackgroundWork m_work, m_counting;
};
