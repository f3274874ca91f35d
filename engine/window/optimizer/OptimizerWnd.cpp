/*
 * Shows a model beside its settings, computes its levels in the background and hands back or saves
 * the one chosen. `InitScene` comes first, then the creation, then `DoModal`, which blocks in a
 * loop of its own until `OnDestroy` ends it. `Compute` starts the work; its progress is noted on
 * that thread and shown by a timer, and `EndCompute` records the recipe as computed. Changes of
 * state go through `ShowState` and changes of level through `SetLevel`; both discard the drawn
 * level and end in `ShowScene`, which draws anew only what has been reset or is a draft.
 */
#include "engine/window/optimizer/OptimizerWnd.h"

#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/MainMenu.h"
#include "engine/window/common/NumberField.h"
#include "engine/window/common/Pictures.h"
#include "engine/window/optimizer/LevelPanel.h"
#include "engine/window/optimizer/ModelView.h"
#include "engine/window/optimizer/OmbrevaxSheet.h"
#include "engine/window/optimizer/SaveResultDlg.h"
#include "engine/window/optimizer/ShareSlider.h"
#include "engine/window/optimizer/Texts.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/ui/frames/Taskbar.h"

#include <QBoxLayout>
#include <QCloseEvent>
#include <QScreen>
#include <QShortcut>
#include <QSplitter>

using namespace std::chrono_literals;

namespace {

constexpr unsigned kTaskbarKey = "OPTM"_4cc;

constexpr int kDraftFaces = 100000; // larger levels are smoothed only when the slider rests

/// Those that are computed, so that they are once more.
void ForgetNormals(C3DScene* scene) {
    if (!scene) return;
    for (const auto& [node, object] : WalkGeometry(*scene, OBJECT_POLYGON))
        object->GetChannels()->Invalidate(CHANNEL_POINT_NORMAL | CHANNEL_SPEC_NORMAL);
}

}

COptimizerWnd::COptimizerWnd() {
    setWindowIcon(LoadPicture(PICTURE_LOGO));
    m_progressTimer.setInterval(50ms);
    m_progressTimer.callOnTimeout(this, &COptimizerWnd::ShowProgress);
    m_restTimer.setInterval(400ms);
    m_restTimer.setSingleShot(true);
    m_restTimer.callOnTimeout(this, &COptimizerWnd::ShowScene);
}

COptimizerWnd::~COptimizerWnd() {
    // Both jobs use the levels that the sheet holds, and the sheet goes with the child widgets
    // right after this body.
    m_work.Abandon();
    m_counting.Abandon();
    for (QObject* part : std::initializer_list<QObject*>{m_panel, m_sheet}) // their fields speak as they lose the focus
        if (part) part->disconnect(this);
}

void COptimizerWnd::InitScene(C3DScene* scene, const CFileNameSpec& file, unsigned flags) {
    m_scene = CRef(scene);
    m_scene->SetFilename(file);
    m_file = file.GetFileName();
    m_flags = flags;
}

bool COptimizerWnd::OnCreate() {
    if (!m_scene || !CCustomFrameWnd::OnCreate()) return false;
    SetFlag(FRAME_NO_DROP, true);
    m_sheet = new COmbrevaxSheet(std::move(m_scene), m_flags & OPTIMIZER_SAVES);
    m_view = new CModelView;
    m_panel = new CLevelPanel(m_sheet->GetLevels().GetModelSize());
    LayOut();
    connect(m_view, &CModelView::OriginalSwitched, this, &COptimizerWnd::ShowScene);
    connect(m_panel, &CLevelPanel::ComputeAsked, this, &COptimizerWnd::Compute);
    connect(m_panel, &CLevelPanel::StopAsked, this, &COptimizerWnd::StopComputing);
    connect(m_panel, &CLevelPanel::LevelAsked, this, &COptimizerWnd::SetLevel);
    connect(m_sheet, &COmbrevaxSheet::RecipeChanged, this, &COptimizerWnd::OnRecipeChanged);
    connect(m_sheet, &COmbrevaxSheet::Applied, this, &COptimizerWnd::Apply);
    connect(m_sheet, &COmbrevaxSheet::Cancelled, this, &COptimizerWnd::close);
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &COptimizerWnd::StopComputing);
    connect(new QShortcut(QKeySequence::Save, this), &QShortcut::activated, this, &COptimizerWnd::Apply);
    m_sheet->GetOptimizer().SetOptimizerWnd(this);
    // The lambda captures nothing, so it can serve as a plain function; the window comes back to
    // it as the pointer passed last.
    m_sheet->GetOptimizer().SetProgressCallback(
        [](unsigned message, const OmbrevaxProgressInfo& info, void* window) {
            return static_cast<COptimizerWnd*>(window)->ReceiveProgress(message, info);
        },
        this);

    m_recipe = m_sheet->GetRecipe();
    m_maker.ShowHidden(m_recipe.settings.hiddenNodes);
    DrawOriginal(); // reads the textures, before there is a window to hold up
    ShowState(LoadStringW(TEXT_COMPUTE_FIRST));
    CountSymetricEdges();
    return true;
}

void COptimizerWnd::LayOut() {
    auto* left = new QWidget;
    auto* column = new QVBoxLayout(left);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_view, 1);
    column->addWidget(m_panel);
    auto* splitter = new QSplitter;
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(left);
    splitter->addWidget(m_sheet);
    splitter->setStretchFactor(0, 1);
    setCentralWidget(splitter);
    // All of the sheet is seen, but where a large font meets a small screen.
    const int room = screen()->availableGeometry().width() - left->minimumSizeHint().width() - splitter->handleWidth();
    if (m_sheet->minimumSizeHint().width() > room) m_sheet->StackButtons();
    // With a room of 1400 a sheet that would like 600 gets them; with a room of 500 it gets 500,
    // but never less than its smallest width. This is measured after the stacking, which makes the
    // sheet narrower.
    m_sheet->setMinimumWidth(std::max(m_sheet->minimumSizeHint().width(), std::min(m_sheet->sizeHint().width(), room)));
    resize(fontMetrics().height() * QSize(76, 48));
}

bool COptimizerWnd::InitMenu(CCustomMenu* menu) {
    AddCommonMenus(*menu, this, [this] { FollowPreferences(); });
    return true;
}

void COptimizerWnd::SetRemarks(const CString& remarks) {
    m_missingPictures = C3DIo::TellMissingPictures(m_sheet->GetLevels().GetModel());
    m_remarks = remarks;
    // The text may already hold the line on missing pictures. It is taken out here and joined on
    // again in `ShowRemarks`, so it appears once and can be renewed by `FollowPreferences`.
    m_remarks.Replace(m_missingPictures, L""); // that line may change
    m_remarks.Trim(L'\n');
    ShowRemarks();
}

/// Pictures may be found elsewhere now, and other edges be smooth.
void COptimizerWnd::FollowPreferences() {
    CModelLevels& levels = m_sheet->GetLevels();
    m_missingPictures = C3DIo::TellMissingPictures(levels.GetModel());
    ForgetNormals(&levels.ShowModel(m_recipe));
    if (HasLevels()) {
        ForgetNormals(levels.GetMergedModel());
        ForgetNormals(&levels.ShowLevel(m_level));
    }
    m_drawnOriginal.reset();
    m_drawnLevel.reset();
    ShowRemarks();
    ShowScene();
}

void COptimizerWnd::ShowRemarks() {
    const CString ofLevels = HasLevels() ? Join(m_sheet->GetLevels().GetWarnings(), L"\n") : CString();
    m_view->SetRemarks(Join({m_remarks, m_missingPictures, ofLevels}, L"\n"));
}

int COptimizerWnd::DoModal(float ratio) {
    // A cast would turn 0.1f into 0.10000000149. The text has six significant digits, so it reads
    // 0.1 and gives the nearest double. Values outside are clipped: 1.5 becomes 1.
    m_level.size = std::clamp(QString::number(ratio).toDouble(), 0.0, 1.0); // 0.1f is meant as 0.1
    show();
    activateWindow();
    m_loop.exec();
    return m_result;
}

// Stops at the first viewer that refuses to close and leaves the rest open; without viewers it is
// true.
bool COptimizerWnd::CloseViewers() { return std::ranges::all_of(findChildren<C2DFrameViewer*>(), &QWidget::close); }

void COptimizerWnd::closeEvent(QCloseEvent* event) {
    // A viewer that stays open keeps the window open, too. Once the frame is destroyed no viewer
    // is asked any more.
    IsCreationFlagSet(FRAME_DESTROYED) || CloseViewers() ? CCustomFrameWnd::closeEvent(event) : event->ignore();
}

void COptimizerWnd::OnDestroy() {
    m_work.Abandon();
    m_counting.Abandon();
    EndProgress();
    if (m_view) m_view->ShowScene({}); // the levels are the caller's from now on
    CCustomFrameWnd::OnDestroy();
    // Last, because it lets `DoModal` return to its caller.
    m_loop.quit();
}

void COptimizerWnd::OnRecipeChanged() {
    const CLevelRecipe before = std::exchange(m_recipe, m_sheet->GetRecipe());
    m_maker.ShowHidden(m_recipe.settings.hiddenNodes);
    // Only what is left out, the hidden nodes and the selection modes discard the drawn original;
    // other settings keep it. The exclusive or leaves the bits that differ, so a selection mode
    // switched on or off counts and another mode doesn't.
    if (before.leftOut != m_recipe.leftOut || before.settings.hiddenNodes != m_recipe.settings.hiddenNodes ||
        (before.settings.optimizeMode ^ m_recipe.settings.optimizeMode) & kSelectionModes)
        m_drawnOriginal.reset();
    ShowState(LoadStringW(m_computed ? TEXT_COMPUTE_AGAIN : TEXT_COMPUTE_FIRST));
    CountSymetricEdges();
}

void COptimizerWnd::CountSymetricEdges() {
    m_sheet->ShowSymetricEdges({});
    // One count runs at a time. A change meanwhile starts no second one; the running count finds
    // at its end that the recipe differs and begins anew with the latest, so ten quick changes
    // don't cost ten counts.
    if (!(m_recipe.settings.optimizeMode & kSymetryModes) || m_counting.IsRunning()) return;
    // Shared by both functions, so the number outlives the one that writes it. They hold copies of
    // the recipe because `m_recipe` may change while the count runs.
    const auto count = std::make_shared<int>();
    m_counting.Start(
        [count, &levels = m_sheet->GetLevels(), recipe = m_recipe] { *count = levels.CountSymetricEdges(recipe); },
        [count, recipe = m_recipe, this](const CString& failure) {
            if (recipe != m_recipe) return CountSymetricEdges();
            if (failure.IsEmpty()) m_sheet->ShowSymetricEdges(*count);
        });
}

void COptimizerWnd::Compute() {
    if (IsComputing()) return;
    m_recipe = m_sheet->GetRecipe();
    // From here the old levels are being replaced and must no longer be offered.
    m_computed.reset();
    m_drawnLevel.reset();
    ShowState({});
    // After `ShowState`, which would enable the tabs again.
    m_sheet->SetState(true, false);
    m_work.Abandon(); // one that was stopped may not have ended yet
    // `ReceiveProgress` only raises the value, so each run has to start it at zero.
    m_progress = 0;
    ShowProgress();
    m_progressTimer.start();
    const auto hasLevels = std::make_shared<bool>();
    m_work.Start(
        [hasLevels, &levels = m_sheet->GetLevels(), recipe = m_recipe] { *hasLevels = levels.Compute(recipe); },
        [hasLevels, this](const CString& failure) { EndCompute(*hasLevels, failure); });
}

/// Answers at once; the computation ends unseen, at its next look.
void COptimizerWnd::StopComputing() {
    if (!IsComputing()) return;
    // `ReceiveProgress` sees this at the next message that allows cancelling, and `EndCompute`
    // then returns without touching what is shown by now.
    m_work.Cancel();
    EndProgress();
    ShowState(LoadStringW(TEXT_COMPUTE_FIRST));
}

void COptimizerWnd::ShowProgress() {
    m_panel->ShowProgress(m_progress);
    TaskbarScroller(TASKBAR_VALUE, kTaskbarKey, unsigned(100 * m_progress), 100, this);
}

void COptimizerWnd::EndProgress() {
    m_progressTimer.stop();
    TaskbarScroller(TASKBAR_REMOVE, kTaskbarKey, 0, 0, this);
}

/// On the thread that computes.
bool COptimizerWnd::ReceiveProgress(unsigned message, const OmbrevaxProgressInfo& info) {
    // Two kinds of position messages arrive here; the greater share is kept so that the bar
    // doesn't go back when they disagree.
    if (message & (PROGRESS_POS | PROGRESS_MESH_POS))
        m_progress = std::max<double>(m_progress, info.GetShareDone(message));
    // True asks the optimizer to cancel. The bit is tested before the flag, so only a message that
    // allows cancelling is answered like this.
    return message & PROGRESS_CANCEL && m_work.IsCancelled();
}

void COptimizerWnd::EndCompute(bool hasLevels, const CString& failure) {
    // `StopComputing` has already shown the state without levels.
    if (m_work.IsCancelled()) return;
    EndProgress();
    if (hasLevels) m_computed = m_recipe;
    // The message is seen only without levels: the failure's own text, or that nothing could be
    // reduced.
    ShowState(failure.IsEmpty() ? LoadStringW(TEXT_NOTHING_TO_REDUCE) : failure);
}

void COptimizerWnd::ShowState(const CString& message) {
    m_panel->SetModelSize(m_sheet->GetLevels().GetModelSize(m_recipe.settings.hiddenNodes));
    HasLevels() ? m_panel->OfferLevels(m_level) : m_panel->OfferCompute(message);
    m_sheet->SetState(false, HasLevels());
    m_view->ResetOriginal(HasLevels());
    m_view->ShowMarks(!HasLevels()); // they would be all that differs
    m_drawnLevel.reset();
    if (!HasLevels()) ShowTitle({});
    ShowRemarks();
    ShowScene();
}

void COptimizerWnd::SetLevel(const CLevel& level) {
    m_level = level;
    // A draft of the level before must not be finished now; a new one starts the timer again.
    m_restTimer.stop();
    m_drawnLevel.reset();
    m_view->ResetOriginal(HasLevels());
    ShowScene();
}

void COptimizerWnd::ShowScene() {
    if (!IsCreationFlagSet(FRAME_DESTROYED))
        m_view->ShowScene([this] { return HasLevels() && !m_view->WantsOriginal() ? DrawLevel() : DrawOriginal(); });
}

std::shared_ptr<const CDrawScene> COptimizerWnd::DrawOriginal() {
    CModelLevels& levels = m_sheet->GetLevels();
    if (!m_drawnOriginal) m_drawnOriginal = m_maker.Make(levels.ShowModel(m_recipe));
    const int64_t faces = levels.GetModelSize(m_recipe.settings.hiddenNodes).faces;
    m_view->SetCaption(FormatString(TEXT_ORIGINAL_SHOWN, FormatCount(faces)));
    return m_drawnOriginal;
}

std::shared_ptr<const CDrawScene> COptimizerWnd::DrawLevel() {
    CModelLevels& levels = m_sheet->GetLevels();
    const unsigned dropped = levels.GetDropped();
    if (levels.IsFull(m_level)) {
        m_panel->ShowLevel(1, levels.GetFullSize(), false);
        ShowTitle(1);
        C3DScene* const merged = levels.GetMergedModel();
        // The full level then looks like the model, so the original's drawing serves for both.
        // With dropped channels the model is drawn once more without them.
        if (!merged && !dropped) return DrawOriginal();
        if (!m_drawnLevel) m_drawnLevel = m_maker.Make(merged ? *merged : levels.ShowModel(m_recipe), false, dropped);
        m_view->SetCaption(
            FormatString(merged ? TEXT_MERGED_SHOWN : TEXT_LEVEL_SHOWN, FormatCount(levels.GetFullSize().faces)));
        return m_drawnLevel;
    }
    // No drawing means that the level has changed, a draft that the final drawing is still due. A
    // level of 250000 faces is first drawn as a draft, which starts the timer; 400 ms later the
    // second call finds the draft and replaces it by the final drawing. One of 80000 is final at
    // once.
    if (!m_drawnLevel || m_drawnLevel->isDraft) {
        C3DScene& scene = levels.ShowLevel(m_level);
        m_drawnLevel = m_maker.Make(scene, !m_drawnLevel && levels.GetLevelSize().faces > kDraftFaces, dropped);
        if (m_drawnLevel->isDraft) m_restTimer.start();
    }
    const bool isLowest = levels.IsLowestLevel();
    const double share = levels.GetLevelShare(m_level);
    m_panel->ShowLevel(share, levels.GetLevelSize(), isLowest);
    m_view->SetCaption(FormatString(TEXT_LEVEL_SHOWN, FormatCount(levels.GetLevelSize().faces)));
    ShowTitle(share);
    return m_drawnLevel;
}

void COptimizerWnd::ShowTitle(std::optional<double> share) {
    QString title = ToQString(fileStripPath(m_file));
    if (share) title += " (" + FormatShare(*share) + ")";
    setWindowTitle((title.isEmpty() ? title : title + " - ") + Text(TEXT_PRODUCT));
}

void COptimizerWnd::Apply() {
    m_panel->Commit();
    // The Save key leads here, too, even while the button is disabled, so the recipe is read
    // afresh and the levels are checked.
    m_recipe = m_sheet->GetRecipe();
    if (!HasLevels() || !CloseViewers()) return;
    // The view may show the original, or the full level without having called this; what stays
    // behind is to be the chosen level.
    m_sheet->GetLevels().ShowLevel(m_level);
    if (m_flags & OPTIMIZER_SAVES && !Save()) return;
    m_sheet->GetOptimizer().ShowSelectedFaces(false);
    // Set before the window goes, as `DoModal` returns it once the loop ends.
    m_result = kApplied;
    DestroyWindow();
}

/// Whether the user still wants to replace the model's file, once told what that costs.
bool COptimizerWnd::AcceptsLosses(const CString& file, C3DScene& result, CSceneExportOptions& options,
                                  CString& losses) {
    // The caller's loop passes the same string for each file tried.
    losses.Empty();
    const ESaving effect = C3DIo::Foresee(file, result);
    if (!fileIsSameFile(file, m_file) || effect == ESaving::ReadInPart) return true; // saving tells why it can't
    constexpr unsigned kQuestion = MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING;
    options.m_replacesChangedFile = effect == ESaving::ChangedMeanwhile;
    if (options.m_replacesChangedFile &&
        CMessageBox(FormatString(TEXT_CHANGED_MEANWHILE, fileStripPath(file)), kQuestion) != IDYES)
        return false;
    {
        const CExWaitCursor wait;
        CModelLevels& levels = m_sheet->GetLevels();
        losses =
            Join({levels.ListDropped(), GetWarningOfResult(levels.GetOptimizer(), JoinsObjects(file, options.m_flags)),
                  TryWriting(file, result, options.m_flags)},
                 L"\n");
    }
    return losses.IsEmpty() ||
           CMessageBox(FormatString(TEXT_REPLACING_COSTS, fileStripPath(file), losses), kQuestion) == IDYES;
}

bool COptimizerWnd::Save() {
    CModelLevels& levels = m_sheet->GetLevels();
    // A share of 0.125 is written as 12.5, in some languages with a comma, which becomes a point
    // in the suffix.
    QString share = FormatNumber(100 * levels.GetLevelShare(m_level), 2);
    const CString suffix = L"-" + FromQString(share.replace(',', '.')); // in every language
    if (m_saveDialog)
        m_saveDialog->SetSuffix(suffix);
    else
        m_saveDialog = new CSaveResultDlg(m_file, suffix,
                                          C3DIo::Foresee(m_file, levels.ShowLevel(m_level)) == ESaving::Update, this);
    // Declared before the result, so it is destroyed after it, as `MakeVisibleResult` requires.
    CSceneOptimizer ofVisible;
    CRef<C3DScene> result;
    CString file, reason, losses, ofHidden;
    CSceneExportOptions options;
    bool isSaved = false;
    try {
        // A refusal of the losses leads back to the dialog; only cancelling there gives up and
        // deletes it. After a failed write the dialog is kept and gets just a new suffix next
        // time.
        do {
            if (m_saveDialog->DoModal() != IDOK) {
                delete std::exchange(m_saveDialog, nullptr);
                return false;
            }
            file = m_saveDialog->GetFile();
            const CExWaitCursor wait;
            options.m_flags = m_recipe.settings.GetExportFlags();
            // A text here means that hidden objects stay out of the file; then the model is
            // reduced once more without them.
            ofHidden = LeaveOutHidden(levels.GetModel(), m_file, file, options);
            options.m_lockedFlags = ofHidden.IsEmpty() ? 0u : unsigned(EXPORT_HIDDEN_OBJECTS); // they aren't reduced
            result = ofHidden.IsEmpty() ? levels.MakeResult(m_level)
                                        : levels.MakeVisibleResult(m_recipe, m_level, ofVisible);
        } while (!AcceptsLosses(file, *result, options, losses));
        const CExWaitCursor wait(!m_saveDialog->WantsOptions());
        fileCreateDirectory(fileStripName(file), true);
        isSaved = WriteModel(file, *result, options, reason, m_saveDialog->WantsOptions() ? this : nullptr);
    } catch (const std::exception& error) {
        reason = FromUtf8(error.what());
    }
    if (!isSaved) {
        if (!reason.IsEmpty())
            WarningBox(LoadStringW(TEXT_NOT_SAVED_TITLE), FormatString(TEXT_NOT_SAVED, file, reason));
        return false;
    }
    const CString ofResult =
        GetWarningOfResult(ofHidden.IsEmpty() ? levels.GetOptimizer() : ofVisible, options.m_joinedObjects);
    TellRemarks(file, options, Join({ofHidden, ofResult}, L"\n"), losses);
    levels.ShowLevel(m_level).MoveToFile(CFileNameSpec(file, 0));
    return true;
}

void COptimizerWnd::TellRemarks(const CString& file, const CSceneExportOptions& options, const CString& ofResult,
                                const CString& losses) {
    CString remarks = Join({ofResult, GetRemarks(options)}, L"\n");
    // The user has read these in the question about replacing the file.
    if (losses.Find(remarks) >= 0) remarks.Empty();
    // A count only in the mode tested next. When 5000 points were asked for and 5600 written, the
    // user is told both; with a share the number isn't used.
    const int64_t asked = int64_t(m_level.size);
    if (m_level.sizeMode == (SIZE_POINTS | SIZE_BY_COUNT) && options.m_writtenPoints > asked)
        remarks = Join(
            {remarks, FormatString(TEXT_MORE_POINTS, FormatCount(options.m_writtenPoints), FormatCount(asked))}, L"\n");
    if (!remarks.IsEmpty())
        CMessageBox(FormatString(TEXT_SAVED_WITH_REMARKS, fileStripPath(file)) + L"\n\n" + remarks, MB_ICONINFORMATION);
}
