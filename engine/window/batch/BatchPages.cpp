/*
 * Makes the wizard pages on which a user picks the models, the levels and the place and format of
 * the results. They share one `CBatchPlan`: the sources page puts the files found into it, the
 * levels page the reduction settings, and the results page folder, suffix and format. The order
 * matters, as the results page makes names from the sources and levels of the pages before.
 * `GetRunSettings` derives from the plan what a run gets, while the plan itself keeps the folder
 * as the user typed it.
 */
#include "engine/window/batch/BatchPages.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/batch/ResultNames.h"
#include "engine/window/batch/Texts.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/NumberField.h"
#include "engine/window/common/SettingsPanel.h"
#include "engine/window/optimizer/ShareSlider.h"
#include "platform/core/TextTable.h"
#include "platform/ui/Controls.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/BatchInfo.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/ui/controls/FileDialogs.h"
#include "zortools/ui/dialogs/SearchFileInfo.h"

#include <QAbstractButton>
#include <QElapsedTimer>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QRegularExpression>
#include <QRegularExpressionValidator>

namespace {

/// As the items of the unit.
constexpr unsigned kSizeModes[] = {SIZE_FACES | SIZE_BY_RATIO, SIZE_FACES | SIZE_BY_COUNT, SIZE_POINTS | SIZE_BY_COUNT};

// The subtitle is the text whose number follows that of the title, so the two have to stay
// neighbours in the table.
void SetTitles(QWizardPage& page, unsigned title) {
    page.setTitle(Text(title));
    page.setSubTitle(Text(title + 1));
}

/// Follows a search: shows where it is once it takes a while, and lets the user stop it.
class CSearchWatch {
public:
    explicit CSearchWatch(QWidget* parent) : m_window(parent) { m_clock.start(); }
    bool IsCancelled() const { return m_window.UserCancel(); }

    /// False when the user has stopped it.
    bool EnterNext(const CString& folder) {
        // A search of less than 400 ms shows no window at all; later the text changes at most
        // every 50 ms, so that many small folders are not slowed down by painting.
        if (IsCancelled() || !m_clock.hasExpired(m_isShown ? 50 : 400)) return !IsCancelled();
        m_window.SetText(FormatString(TEXT_SEARCHING_FOLDER, folder));
        if (!std::exchange(m_isShown, true)) m_window.Create();
        // The search holds the thread of the windows, so a click on the cancel button gets through
        // only here.
        m_window.PumpMessages();
        m_clock.restart();
        return !IsCancelled();
    }

private:
    CSearchFileInfo m_window;
    QElapsedTimer m_clock;
    bool m_isShown = false;
};

/// The names of the results of the first models.
CStringArray GetResults(CBatchPlan& plan, int models) {
    // The run's settings, not the typed ones, so that the names have the folder that the run will
    // use.
    const CBatchSettings settings = plan.GetRunSettings();
    // Goes before the files are read, so that names are made only for those that remain.
    plan.sources->LeaveOutResults(settings);
    CResultNames names(*plan.sources, settings);
    const CStringArray& files = plan.sources->GetFiles();
    CStringArray results;
    // A model may give several names, so the result can be longer than `models`. A caller who
    // wants all models passes `INT_MAX`.
    for (int i = 0; i < std::min(models, files.GetSize()); ++i) results.Append(names.Make(files[i]));
    return results;
}

/// Whether any model lies below the folder in which it was found.
bool HasSubfolders(const CBatchSources& sources) {
    // A file without a root was not found in a folder and does not count.
    return std::ranges::any_of(sources.GetFiles(), [&](const CString& file) {
        const CString root = sources.GetRoot(file);
        return !root.IsEmpty() && fileStripName(file) != root;
    });
}

/// Commas separate levels, too, but for those within a number: before decimals in French, or between thousands.
QStringList SplitLevels(const QString& text, bool isShare) {
    // A comma separates here only with a space after it: "50, 25; 10%" gives 50, 25 and 10. Commas
    // inside a word are left for the loop.
    static const QRegularExpression separator("(, |[ ;%])+"), thousands("^\\d{1,3}(,\\d{3})+$");
    QStringList levels;
    for (const QString& word : text.split(separator, Qt::SkipEmptyParts)) {
        // As shares in French, "12,5" is one number, but "12,5,3" has two commas and gives three
        // levels. As counts, "10,000" is one number, while "5000,2000" does not fit the pattern of
        // thousands and gives two.
        const bool isNumber = isShare ? GetTextLanguage() == TextLanguage::French && word.count(',') == 1
                                      : thousands.match(word).hasMatch();
        levels += isNumber ? QStringList(word) : word.split(',', Qt::SkipEmptyParts);
    }
    return levels;
}

}

CBatchSettings CBatchPlan::GetRunSettings() const {
    CBatchSettings run = settings;
    // Without a folder the results lie beside their sources, and with `besideEach` the folder is
    // meant relative to each file, so there is nothing to resolve.
    if (settings.folder.IsEmpty() || settings.besideEach) return run;
    fileSlashTerminate(run.folder);
    // A relative folder needs a place to start from. Selected files have no source folder, so
    // `BatchInfo` works one out from the files themselves.
    if (settings.sourceFolder.IsEmpty() && fileIsPathRelative(settings.folder)) {
        BatchInfo info;
        info.m_source = BatchInfo::SELECTED_FILES;
        info.m_dstFolder = settings.folder;
        info.SetSelFiles(options.files);
        const CString folder = info.GetDstFolder();
        // The folder then stays relative and is taken beside each file instead.
        // `CResultsPage::Update` looks at this flag to find out whether there is one folder for
        // all.
        run.besideEach = folder.IsEmpty(); // the files have no folder in common
        if (!folder.IsEmpty()) run.folder = folder;
    }
    return run;
}

CSourcesPage::CSourcesPage(CBatchPlan& plan) : m_plan(plan) {
    SetTitles(*this, TEXT_SOURCES_TITLE);
    const _BatchOmbrevaxOptions& options = plan.options;
    CDialogBuilder b(*this);
    b.Row().Radio(kSelection, TEXT_CURRENT_SELECTION).As(m_selection);
    if (options.flags & BATCH_MAY_SELECT) b.Button(kSelect, TEXT_SELECT, [this] { Select(); });
    b.Row().Radio(kDirectory, TEXT_SELECTED_DIRECTORY).As(m_directory);
    m_folder = AddFolderField(b, kFolder);
    b.Row().Check(kSubfolders, TEXT_WITH_SUBFOLDERS).As(m_subfolders);
    b.Row().Text({}, kCount).Bold().As(m_count);
    b.Row().List(kFiles).Name(TEXT_SOURCES_TITLE).As(m_files);
    // Spares the list from measuring each of what may be thousands of names.
    m_files->setUniformItemSizes(true);
    m_files->setSelectionMode(QListWidget::NoSelection);

    // The host's folder goes before the one in the settings, but only if it exists. The folder is
    // the choice at first when there are no selected files; otherwise the selection is.
    const bool isProposed = options.flags & BATCH_PROPOSES_FOLDER && fileDirectoryExists(options.sourceFolder);
    m_folder->setText(ToQString(isProposed ? options.sourceFolder : plan.settings.sourceFolder));
    (options.files.IsEmpty() && !m_folder->text().isEmpty() ? m_directory : m_selection)->setChecked(true);
    m_subfolders->setChecked(plan.settings.withSubfolders);
    Update();
    // Connected after the fields are filled, so that opening the page does not start a search.
    connect(m_directory, &QAbstractButton::toggled, this, &CSourcesPage::UpdateAndSearch);
    connect(m_subfolders, &QAbstractButton::toggled, this, &CSourcesPage::UpdateAndSearch);
    // `textEdited` comes from typing only, not from `setText`. The explicit update is needed
    // because `toggled` is not sent when the folder was already the choice.
    connect(m_folder, &QLineEdit::textEdited, this, [this] {
        m_directory->setChecked(true);
        UpdateAndSearch();
    });
    // Catches up on the search that `UpdateAndSearch` leaves out while the field has the focus.
    connect(m_folder, &QLineEdit::editingFinished, this, &CSourcesPage::Search);
}

void CSourcesPage::Select() {
    CStringArray files;
    if (fileOpenFiles(this, files, FILE_3D) == 0) return;
    m_plan.options.files = files;
    m_selection->setChecked(true);
    UpdateAndSearch();
}

/// What was found before no longer counts.
void CSourcesPage::Update() {
    // An empty source folder is how the plan says that the selected files are meant.
    m_plan.settings.sourceFolder = m_directory->isChecked() ? GetFolder(*m_folder) : CString();
    m_plan.settings.withSubfolders = m_subfolders->isChecked();
    // Allows `Search` to run again; without this it would return at once and the old files would
    // stay in the plan.
    m_isSearched = false;
    m_files->clear();
    m_count->clear();
    Q_EMIT completeChanged();
}

void CSourcesPage::UpdateAndSearch() {
    Update();
    if (!m_folder->hasFocus()) Search(); // else the path may be half typed
}

void CSourcesPage::Search() {
    // The folder is chosen but no path is given yet.
    if (m_directory->isChecked() && m_plan.settings.sourceFolder.IsEmpty()) return;
    // Set before the search and not after it, since the watch handles messages meanwhile and one
    // of them may call this again.
    if (std::exchange(m_isSearched, true)) return;
    CSearchWatch watch(window());
    m_plan.sources.emplace(m_plan.GetRunSettings(), m_plan.options.files,
                           [&](const CString& folder) { return watch.EnterNext(folder); });
    // Resets the flag as well, so that a stopped search does not pass for a finished one and can
    // be repeated.
    if (watch.IsCancelled()) return Update();
    QStringList names;
    for (const CString& file : m_plan.sources->GetFiles()) names.append(ToQString(file));
    m_files->addItems(names);
    m_count->setText(ToQString(FormatString(TEXT_MODELS_FOUND, m_files->count())));
    Q_EMIT completeChanged();
}

// Before a search an existing folder is enough to let the user go on, since `validatePage` makes
// up for the search. After it there must be at least one model.
bool CSourcesPage::isComplete() const {
    return m_isSearched ? m_files->count() > 0 : fileDirectoryExists(m_plan.settings.sourceFolder);
}

// Does nothing more if the search is done. If the user stops it here, `m_isSearched` is false
// again and the wizard stays on this page.
bool CSourcesPage::validatePage() {
    Search();
    return m_isSearched && isComplete();
}

CLevelsPage::CLevelsPage(CBatchPlan& plan)
    : m_plan(plan), m_settings(new CSettingsPanel(plan.settings, {.selection = false}, true)) {
    SetTitles(*this, TEXT_LEVELS_TITLE);
    CDialogBuilder b(*this);
    b.Row(TEXT_LEVELS).Edit(kLevels).Grow(0).Bold().Tip(TEXT_LEVELS + kTip).As(m_levels);
    b.Combo(kUnit, TEXT_LEVELS + kItems).Name(TEXT_LEVEL_UNIT).As(m_unit);
    b.Row().Indent().Paragraph({}, kUnderstood).As(m_understood);
    Mute(*m_understood);
    b.Row().Add(0, m_settings).Grow();
    m_settings->layout()->setContentsMargins(0, fontMetrics().height() / 2, 0, 0);

    // Shares are kept as fractions and shown in percent, so 0.25 becomes 25. Twelve digits hide
    // the rounding of the product: 100 * 0.07 is slightly more than 7 but is shown as 7.
    const bool isShare = plan.settings.sizeMode & SIZE_BY_RATIO;
    QStringList levels;
    for (const double level : plan.settings.levels)
        levels.append(QString::number(isShare ? 100 * level : level, 'g', 12));
    m_levels->setText(levels.join(' '));
    // The indices are those of `kSizeModes`, so the items of the unit, the table and this line
    // have to change together.
    m_unit->setCurrentIndex(isShare ? 0 : plan.settings.sizeMode & SIZE_POINTS ? 2 : 1);
    connect(m_levels, &QLineEdit::textChanged, this, &CLevelsPage::Update);
    connect(m_unit, &QComboBox::currentIndexChanged, this, &CLevelsPage::Update);
    Update();
}

bool CLevelsPage::IsShare() const { return kSizeModes[m_unit->currentIndex()] & SIZE_BY_RATIO; }

/// Shows how the levels are taken, or what they should be.
void CLevelsPage::Update() {
    QStringList levels;
    for (const double level : ReadLevels()) levels.append(IsShare() ? FormatShare(level) : FormatNumber(level));
    m_understood->setText(levels.isEmpty() ? Text(IsShare() ? TEXT_NEEDS_SHARES : TEXT_NEEDS_COUNTS)
                                           : ToQString(FormatString(TEXT_LEVELS_TAKEN, levels.size(),
                                                                    FromQString(levels.join("  ·  ")))));
    Q_EMIT completeChanged();
}

// A single word that is no number or out of range makes the whole result empty, so the levels are
// never taken in part. `Update` then shows what is expected.
std::vector<double> CLevelsPage::ReadLevels() const {
    const bool isShare = IsShare();
    std::vector<double> levels;
    for (const QString& word : SplitLevels(m_levels->text(), isShare)) {
        const std::optional<double> number = ParseTypedNumber(word, !isShare);
        // Shares go from 0 to 100 and counts from 1 to `INT_MAX`, so "50 120" gives no levels as
        // shares but two as counts.
        if (!number || *number < (isShare ? 0 : 1) || *number > (isShare ? 100 : INT_MAX)) return {};
        const double level = isShare ? PercentToShare(*number) : *number;
        // A repeated level is left out and the typed order stays: "50 25 50" gives 50 and 25.
        if (std::ranges::find(levels, level) == levels.end()) levels.push_back(level);
    }
    return levels;
}

bool CLevelsPage::validatePage() {
    // Replaces only the reduction part of the settings. It has to come first, or it could undo
    // what the lines below set.
    static_cast<CReductionSettings&>(m_plan.settings) = m_settings->GetSettings();
    m_plan.settings.optimizeMode &= ~kSelectionModes; // no file holds a selection
    m_plan.settings.levels = ReadLevels();
    m_plan.settings.sizeMode = kSizeModes[m_unit->currentIndex()];
    return true;
}

CResultsPage::CResultsPage(CBatchPlan& plan) : m_plan(plan) {
    SetTitles(*this, TEXT_RESULTS_TITLE);
    SetDialog(this, nullptr);
    SetFlags(DLG_ENTER_IN_EDIT, true);
    // The format selection is set up before the controls are built, since `BuildDialog` lets it
    // add its own.
    m_format.Init(this, FORMATS_3D | FORMATS_FOR_SAVING | FORMATS_WITH_MODE | FORMATS_WITH_PROPERTIES |
                            FORMATS_NO_COMMON_BOX);
    BuildControls();
}

void CResultsPage::BuildDialog(CDialogBuilder& b) {
    b.Row().Radio(kIntoFolder, TEXT_INTO_FOLDER).As(m_intoFolder);
    // Looked up when it is needed, as the sources may change after the page is built. The first
    // file exists then, because the sources page lets nobody pass without a model.
    m_folder = AddFolderField(b, kFolder, [this] {
        const CString& source = m_plan.settings.sourceFolder;
        return source.IsEmpty() ? fileStripName(m_plan.options.files[0]) : source;
    });
    m_folder->setToolTip(Text(TEXT_RESULTS_PLACE_TIP));
    b.Row().Indent().Check(kTree, TEXT_RECREATE_TREE).As(m_tree);
    b.Row().Radio(kIntoEach, TEXT_INTO_EACH).As(m_intoEach).Edit(kEach).As(m_each);
    b.Row().Radio(kBeside, TEXT_BESIDE_SOURCES).As(m_beside);
    m_format.BuildDialog(b.Space());
    b.Space().Row(TEXT_NAME_SUFFIX).Edit(kSuffix).Grow(0).Tip(TEXT_NAME_SUFFIX + kTip).As(m_suffix);
    b.Row().Check(kLog, TEXT_WRITE_LOG).As(m_log);
    b.Space().Section(0, TEXT_EXAMPLE_SECTION).Row().Paragraph({}, kExample).As(m_example).KeepRowsAtTop();
    // The suffix is part of a file name; a slash would lead into another folder.
    m_suffix->setValidator(new QRegularExpressionValidator(QRegularExpression("[^/]*"), this));
    // Typing into a folder field picks the choice that it belongs to. Filling the fields in
    // `InitData` does not, as `textEdited` is not sent for it.
    for (const auto& [field, choice] : {std::pair{m_folder, m_intoFolder}, {m_each, m_intoEach}})
        connect(field, &QLineEdit::textEdited, this, [this, choice] {
            choice->setChecked(true);
            Update();
        });
}

// The settings have no field for the choice itself: an empty folder means beside the sources,
// `besideEach` a folder at each source, and anything else one folder. `Update` writes them back in
// the same way.
void CResultsPage::InitData(CCustomData&) {
    const CBatchSettings& settings = m_plan.settings;
    (settings.folder.IsEmpty() ? m_beside : settings.besideEach ? m_intoEach : m_intoFolder)->setChecked(true);
    // Both fields get the usual name first, so that the one not in use has a proposal when the
    // user turns to it.
    for (QLineEdit* const field : {m_folder, m_each}) field->setText(Text(TEXT_RESULTS_FOLDER));
    if (!settings.folder.IsEmpty()) (settings.besideEach ? m_each : m_folder)->setText(ToQString(settings.folder));
    m_tree->setChecked(settings.recreatesTree);
    m_suffix->setText(ToQString(settings.suffix));
    m_log->setChecked(settings.writesLog);

    CCustomData choice = settings.GetRecord();
    // An extension means that all is converted to it. If it is empty, files keep their format
    // where possible and `otherExtension` serves the rest; `TakeFormat` stores the choice by the
    // same rule.
    const bool converts = !settings.extension.IsEmpty();
    const unsigned format =
        fileFindParser(converts ? settings.extension : settings.otherExtension, FILE_3D | FILE_WRITABLE);
    // If no writable format belongs to the extension, the one in the record stays.
    CDlgFormatSelection::SetFormat(choice, format ? format : CDlgFormatSelection::GetFormat(choice, FORMATS_3D));
    CDlgFormatSelection::SetMode(choice, converts ? FORMAT_ALWAYS_CONVERT : FORMAT_KEEP_IF_POSSIBLE);
    m_format.InitData(choice);
}

// The format selection may adjust its data while verifying, so the controls are filled again
// before the plan takes the format. During initialisation the example is left alone;
// `initializePage` updates it afterwards.
bool CResultsPage::VerifyData(unsigned ctrlId, unsigned notifyCode) {
    GetDataFromDialog();
    m_format.VerifyData(ctrlId, notifyCode);
    SetDataToDialog();
    TakeFormat();
    if (!IsInitialising()) Update();
    return true;
}

void CResultsPage::TakeFormat() {
    CCustomData choice;
    m_format.SaveData(choice);
    CBatchSettings& settings = m_plan.settings;
    settings.otherExtension = fileGetMainExtension(CDlgFormatSelection::GetFormat(choice, FORMATS_3D));
    settings.extension =
        CDlgFormatSelection::GetMode(choice) == FORMAT_ALWAYS_CONVERT ? settings.otherExtension : CString();
    settings.formatOptions = CBatchSettings(choice).formatOptions;
}

// The wizard calls this whenever the user comes here from the page before, so the export flags and
// the example follow changes made there.
void CResultsPage::initializePage() {
    StartUp();
    m_format.SetImposedFlags(m_plan.settings.GetExportFlags() & EXPORT_HIDDEN_OBJECTS);
    Update();
}

void CResultsPage::Update() {
    CBatchSettings& settings = m_plan.settings;
    // First tries the folder field as if it were chosen, to learn from `GetRunSettings` whether
    // the files would share one folder. The user's real choice is written below, so nothing
    // between may rely on these two values.
    settings.besideEach = false;
    settings.folder = GetPath(*m_folder).Trim();
    const bool isOneFolder = !m_plan.GetRunSettings().besideEach;
    const bool isBesideEach = m_intoFolder->isChecked() && !isOneFolder;
    m_intoFolder->setText(Text(isBesideEach ? TEXT_INTO_SUCH_FOLDERS : TEXT_INTO_FOLDER));
    m_intoEach->setHidden(isBesideEach); // it would be the same choice
    m_each->setHidden(isBesideEach);
    settings.besideEach = m_intoEach->isChecked();
    if (!m_intoFolder->isChecked()) settings.folder = settings.besideEach ? GetPath(*m_each).Trim() : CString();
    // The box is cleared below while it is disabled. Reading it then would lose the user's wish,
    // which is to return when the box is enabled again.
    if (m_tree->isEnabled()) settings.recreatesTree = m_tree->isChecked();
    settings.name.Empty();
    settings.suffix = FromQString(m_suffix->text());
    settings.writesLog = m_log->isChecked();

    // One model is enough for the example. It has to follow the assignments above, since the names
    // are made from the settings in the plan.
    const CStringArray results = GetResults(m_plan, 1);
    m_tree->setEnabled(m_intoFolder->isChecked() && isOneFolder && HasSubfolders(*m_plan.sources));
    m_tree->setChecked(m_tree->isEnabled() && settings.recreatesTree);
    // Beside the sources no folder is needed; for the other choices an empty field makes the page
    // incomplete.
    const bool isComplete = !results.IsEmpty() && (m_beside->isChecked() || !settings.folder.IsEmpty());
    QStringList lines;
    if (isComplete)
        for (const CString& result : results) lines.append(ToQString(result));
    m_example->setText(lines.join('\n'));
    // The wizard's answer would close a list that is just opening.
    if (std::exchange(m_isComplete, isComplete) != isComplete) Q_EMIT completeChanged();
}

bool CResultsPage::validatePage() {
    BatchInfo info;
    info.m_destination = m_plan.settings.besideEach ? BatchInfo::SUB_FOLDER : BatchInfo::ONE_FOLDER;
    info.m_dstFolder = m_plan.settings.folder;
    // Returning false keeps the wizard on this page, so the user can correct the folder.
    if (!m_beside->isChecked() && !info.CheckDstFolder(true)) return false;

    constexpr int kMostNames = 5;
    int count = 0;
    CString names;
    // Goes through all models, unlike the example. Every existing result is counted but only five
    // are named: with 8 of them the sixth adds the dots, the last two add nothing, and the
    // question still says 8.
    for (const CString& result : GetResults(m_plan, INT_MAX))
        if (fileExists(result) && ++count <= kMostNames + 1)
            names += L"\n" + (count > kMostNames ? CString(L"...") : result);
    // Without existing files there is no question. Otherwise the preset button is No, so that
    // pressing Enter by habit replaces nothing.
    return count == 0 ||
           CMessageBox(FormatString(TEXT_REPLACES, count, names), MB_YESNO | MB_ICONWARNING | MB_DEFBUTTON2) == IDYES;
}
