/*
 * Runs the start window, where models come in by button, file dialog or drop. Open sends a single
 * file to Read, which loads it in the background and passes the scene to Optimize; several files
 * or a folder go to RunBatch. The footer shows either the status line or the bar of the reading
 * under way, and ShowReading switches the two along with the buttons and drops. Closing the window
 * abandons the works that are still its children.
 */
#include "frontends/desktop/LauncherDlg.h"

#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/BatchSettings.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/window/OmbrevaxUi.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/MainMenu.h"
#include "engine/window/common/Pictures.h"
#include "engine/window/common/SettingsPanel.h"
#include "frontends/desktop/RoadButton.h"
#include "frontends/desktop/Texts.h"
#include "platform/core/Settings.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/ui/controls/FileDialogs.h"
#include "zortools/ui/frames/CustomMenuBar.h"

#include <QBoxLayout>
#include <QDropEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QShortcut>
#include <QStackedLayout>

namespace {

constexpr wchar_t kSection[] = L"settings", kLastFolder[] = L"curdir", kBatchSettings[] = L"batchSettings";

constexpr int kLongestPath = 70; // that fits in the window

// Starts from two levels, 0.5 and 0.25, and a log. Stored settings are recalled only if there are
// any and the record accepts their bytes.
CCustomData LoadBatchSettings() {
    CBatchSettings first;
    first.levels = {0.5, 0.25};
    first.writesLog = true;
    CCustomData record;
    record.CopyID(first.GetRecord(), {"LVLS"_4cc, "LOGF"_4cc}); // the wizard proposes the rest
    if (std::vector<std::byte> bytes; GetProfileBinary(kSection, kBatchSettings, bytes) && record.SetData(bytes))
        record.Copy(RecallSettings(record).GetRecord(), CCustomData::overwritePresent);
    return record;
}

QLabel* MakeLabel(const QString& text) {
    auto* label = new QLabel;
    // Otherwise Qt would guess the format, and a file name that looks like markup would be shown
    // as such.
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    return label;
}

}

CLauncherDlg::CLauncherDlg()
    : m_roads(new QWidget), m_footer(new QStackedLayout), m_status(MakeLabel(Text(TEXT_DROP_HINT))),
      m_reading(MakeLabel({})) {
    setWindowTitle(Text(TEXT_PRODUCT));
    setAcceptDrops(true);
    // Margins and gaps are measured in lines of text, so they grow with the font.
    const int line = fontMetrics().height();

    auto* one = new CRoadButton(PICTURE_LOGO, TEXT_ONE_MODEL, TEXT_ONE_MODEL_HINT);
    auto* many = new CRoadButton(PICTURE_BATCH, TEXT_MANY_MODELS, TEXT_MANY_MODELS_HINT);
    connect(one, &QPushButton::clicked, this, &CLauncherDlg::ChooseModel);
    // Without files, the batch itself lets the user select them.
    connect(many, &QPushButton::clicked, this, [this] { RunBatch({}); });
    // The shortcut goes through the button, so it does nothing while the roads are disabled.
    connect(new QShortcut(QKeySequence::Open, one), &QShortcut::activated, one, &QPushButton::click);
    connect(new QShortcut(QKeySequence::Quit, this), &QShortcut::activated, this, &QWidget::close);
    // Without a reading under way, CancelReading returns at once and Escape has no effect.
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &CLauncherDlg::CancelReading);
    auto* roads = new QHBoxLayout(m_roads);
    roads->setContentsMargins({});
    roads->setSpacing(line);
    roads->addWidget(one, 1);
    roads->addWidget(many, 1);

    m_status->setAlignment(Qt::AlignCenter);
    // The layout fixes the window at its preferred size, so a long status must not count towards
    // the width.
    m_status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    Mute(*m_status);

    auto* menu = new CCustomMenu(this);
    AddCommonMenus(*menu, this);
    auto* menuBar = new CCustomMenuBar;
    menuBar->SetMenu(menu);

    auto* layout = new QVBoxLayout(this);
    layout->setMenuBar(menuBar);
    layout->setContentsMargins(2 * line, line * 3 / 2, 2 * line, line);
    layout->setSpacing(line);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addLayout(MakeHeading());
    layout->addWidget(m_roads);
    layout->addLayout(m_footer); // first: a stack without a window would show its top as a window of its own
    // The order matters: ShowReading picks the status as number 0 and the reading bar as number 1.
    m_footer->addWidget(m_status);
    m_footer->addWidget(MakeReadingBar());
}

QLayout* CLauncherDlg::MakeHeading() {
    QLabel *name = MakeLabel(Text(TEXT_PRODUCT)), *slogan = MakeLabel(Text(TEXT_SLOGAN));
    ScaleFont(*name, 2.4, true);
    ScaleFont(*slogan, 1.2);
    Mute(*slogan);
    auto* heading = new QVBoxLayout;
    heading->setSpacing(0);
    heading->addWidget(name, 0, Qt::AlignCenter);
    heading->addWidget(slogan, 0, Qt::AlignCenter);
    heading->addSpacing(fontMetrics().height() / 2);
    return heading;
}

QWidget* CLauncherDlg::MakeReadingBar() {
    auto* progress = new QProgressBar;
    // An empty range makes Qt show a busy bar, as the length of a reading isn't known.
    progress->setRange(0, 0);
    auto* cancel = new QPushButton(Text(TEXT_CANCEL));
    connect(cancel, &QPushButton::clicked, this, &CLauncherDlg::CancelReading);
    m_reading->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* bar = new QWidget;
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins({});
    row->addWidget(m_reading, 3);
    row->addWidget(progress, 2);
    row->addWidget(cancel);
    return bar;
}

void CLauncherDlg::Open(const CStringArray& named) {
    if (named.IsEmpty()) return;
    // The materials and pictures of a model often come with it.
    CStringArray files;
    // Of a model, its material file and a picture, only the model stays if it alone has a parser,
    // and so it is read by itself instead of starting a batch. A file that doesn't exist stays
    // too, so that its failure is shown.
    for (const CString& file : named)
        if (!fileExists(file) || fileDirectoryExists(file) || fileFindParser(file, FILE_3D | FILE_READABLE))
            files.Add(file);
    // If nothing can be read, all names go on, so that the user gets an answer rather than
    // silence.
    if (files.IsEmpty()) files = named;
    files.GetSize() == 1 && !fileDirectoryExists(files[0]) ? Read(files[0]) : RunBatch(files);
}

void CLauncherDlg::ChooseModel() {
    CFileNameSpec file(GetProfileString(kSection, kLastFolder), 0);
    if (fileOpenFile(this, file, FILE_3D)) Read(file.GetFileName());
}

void CLauncherDlg::Read(const CString& name) {
    struct CReading {
        CRef<C3DScene> scene;
        CIoOptions log{true};
        CString reason;
    };
    const CString file = fileMakeAbsolutePath(fileGetCurrentDirectory(), name);
    // Both functions below share this, so it lasts until the later of them is gone, even after a
    // cancel.
    const auto reading = std::make_shared<CReading>();
    m_reading->setText(ToQString(FormatString(TEXT_READING, fileStripPath(file))));
    ShowReading(true);
    m_work = new CBackgroundWork;
    // As a child of the window, the work can be found by closeEvent.
    m_work->setParent(this);
    m_work->Start([reading, file] { reading->scene = ReadModel(file, reading->log, reading->reason); },
                  [reading, file, work = m_work, this](const CString& failure) {
                      work->deleteLater();
                      // CancelReading has already reset the window, and a newer reading may be on
                      // show. The scene goes with the shared reading.
                      if (work->IsCancelled()) return;
                      const bool isRead = bool(reading->scene);
                      // The buttons and drops stay off until Optimize returns, so no second model
                      // can be started from them meanwhile.
                      if (isRead) Optimize(reading->scene.Detach(), file, GetRemarks(reading->log));
                      // Comes before the warning, so that the window doesn't seem to be reading
                      // behind the message.
                      ShowReading(false);
                      if (!isRead)
                          WarningBox(LoadStringW(TEXT_NOT_READ_TITLE),
                                     FormatString(TEXT_NOT_READ, file, reading->reason + failure));
                  });
}

/// Answers at once; the reading ends unseen, at its next look.
void CLauncherDlg::CancelReading() {
    if (!m_work || !m_work->IsRunning()) return;
    m_work->Cancel();
    ShowReading(false);
}

void CLauncherDlg::ShowReading(bool isReading) {
    m_footer->setCurrentIndex(isReading);
    m_roads->setEnabled(!isReading);
    setAcceptDrops(!isReading);
    // A disabled button loses the focus, so the first road gets it back for the keyboard.
    if (!isReading) m_roads->findChild<CRoadButton*>()->setFocus();
}

// Takes over the scene: it is deleted here if the optimizer can't be set up, and otherwise left to
// the optimizer.
void CLauncherDlg::Optimize(C3DScene* scene, const CString& file, const CString& remarks) {
    // Done even if the optimizer then fails, so that the next file dialog starts in this folder.
    WriteProfileString(kSection, kLastFolder, fileStripName(file));
    _OmbrevaxInfo* const info = InitOptimizer(scene, CFileNameSpec(scene->GetFilename()), this, OPTIMIZER_SAVES);
    if (!info) {
        DeleteMe(scene);
        return;
    }
    info->window->SetRemarks(remarks);
    StartOptimizer(info, 1);
    const C3DScene* const result = GetOptimizerResult(info);
    // The name is copied out while `info` is still in use; StopOptimizer must come after the last
    // look at the result.
    const CString saved = result ? result->GetFilename().GetFileName() : CString();
    m_status->setText(result ? ToQString(FormatString(TEXT_RESULT_SAVED, fileCompactPath(saved, kLongestPath),
                                                      GetFileSizeString(int64_t(fileGetSize(saved)))))
                             : Text(TEXT_DROP_HINT));
    StopOptimizer(info);
}

void CLauncherDlg::RunBatch(const CStringArray& files) {
    // The options only point to these settings, so they must last through the batch, and what it
    // changes in them is stored at the end.
    CCustomData settings = LoadBatchSettings();
    _BatchOmbrevaxOptions options;
    options.settings = &settings;
    options.flags = BATCH_MAY_SELECT | BATCH_OWNS_SCENES;
    options.parent = this;
    for (const CString& name : files) {
        CString file = fileMakeAbsolutePath(fileGetCurrentDirectory(), name);
        fileRemoveSlashTermination(file);
        options.files.Add(file);
    }
    // A single folder is no file to reduce but the source of the batch, so it moves from the list
    // of files, which is left empty, to sourceFolder.
    if (files.GetSize() == 1 && fileDirectoryExists(files[0])) {
        options.flags |= BATCH_PROPOSES_FOLDER;
        options.sourceFolder = std::exchange(options.files, {})[0];
    }
    // The text has two uses: the reason if the result is null, or the remarks on a model that was
    // read. The scene is handed over, which goes with BATCH_OWNS_SCENES.
    options.load = [](bool, const CString& file, CString& errorText, void*) {
        CIoOptions log(true);
        CRef<C3DScene> scene = ReadModel(file, log, errorText);
        if (scene) errorText = GetRemarks(log);
        return scene.Detach();
    };
    // A call with `release` set writes nothing and reports success.
    options.save = [](bool release, bool, const CString& file, CSceneExportOptions& exportOptions, C3DScene* scene,
                      CString& errorText,
                      void*) { return release || WriteModel(file, *scene, exportOptions, errorText); };
    // Settings are stored only if the batch reports success; otherwise the earlier ones stay.
    if (DoBatchOptimization(options))
        WriteProfileBinary(kSection, kBatchSettings, {settings.GetData().begin(), settings.GetData().end()});
}

void CLauncherDlg::dragEnterEvent(QDragEnterEvent* event) {
    // An event that isn't accepted refuses the drop, so text or web links can't be dropped here.
    if (CCustomFrameWnd::GetLocalFiles(*event->mimeData()).IsEmpty()) return;
    event->setDropAction(Qt::CopyAction); // a file that was moved would be deleted where it came from
    event->accept();
}

void CLauncherDlg::dropEvent(QDropEvent* event) {
    event->setDropAction(Qt::CopyAction);
    event->accept();
    // Queued: whoever dragged waits for the end of this event.
    QMetaObject::invokeMethod(
        this, [this, files = CCustomFrameWnd::GetLocalFiles(*event->mimeData())] { Open(files); },
        Qt::QueuedConnection);
}

void CLauncherDlg::closeEvent(QCloseEvent*) {
    // Looks through all children rather than at m_work alone, since cancelled readings may still
    // be running.
    for (CBackgroundWork* work : findChildren<CBackgroundWork*>()) work->Abandon();
    Q_EMIT Closed();
}
