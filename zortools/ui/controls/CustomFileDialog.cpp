/*
 * Lists the registered file formats as the entries of a Qt file dialog and, when saving, keeps the
 * extension of the typed name in step with the selected format. The constructor fills the list
 * through InitFilters, DoModal proposes a name and runs the dialog, and accept settles the format
 * that GetFileClass then returns. m_classes runs parallel to the first entries of the list, so the
 * position of an entry gives its format, whereas m_extensions also knows formats without an entry.
 * The folder of the last choice is shared by the dialogs of the process; the last saved format is
 * kept in the settings.
 */
#include "zortools/ui/controls/CustomFileDialog.h"

#include "platform/core/Settings.h"
#include "platform/ui/Controls.h"
#include "platform/ui/QtText.h"
#include "platform/ui/UiText.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/ui/dialogs/MessageWindow.h"
#include "zortools/ui/dialogs/Texts.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLineEdit>

namespace {

constexpr wchar_t kSection[] = L"settings", kCommonOnlyEntry[] = L"fileselector";
constexpr int kListedCharacters = 20; // of the extensions in "All kind of files"

QString g_lastFolder;

struct LastFormat {
    const wchar_t* entry;
    unsigned usual;
};

// The order of the tests decides when flags name several kinds: pictures come before 3D, and 3D
// before video.
LastFormat GetLastFormatSetting(unsigned flags) {
    if (flags & FILE_IMAGE) return {L"last2dext", "JPEG"_4cc};
    if (flags & FILE_3D) return {L"last3dext", "3DST"_4cc};
    if (flags & FILE_VIDEO) return {L"lastvideoext", "AVI "_4cc};
    return {L"lastext", "JPEG"_4cc};
}

void RememberFormat(unsigned flags, unsigned fileClass) {
    WriteProfileInt(kSection, GetLastFormatSetting(flags).entry, static_cast<int>(fileClass));
}

/// The patterns go in a last bracket, which is not shown. Some desktops heed their letter case.
QString MakeFilter(const QString& label, const QStringList& extensions) {
    // The extensions ".jpg" and ".jpeg" become "*.jpg *.jpeg *.JPG *.JPEG".
    const QString patterns = "*" + extensions.join(" *");
    return label + " (" + patterns + " " + patterns.toUpper() + ")";
}

}

CCustomFileDialog::CCustomFileDialog(CWnd* owner, unsigned flags, unsigned fileClass, const CString& fileName)
    : QFileDialog(owner ? owner : GetDialogOwner()), m_flags(flags), m_requestedClass(fileClass), m_fileName(fileName) {
    setOptions(HideNameFilterDetails | DontResolveSymlinks);
    // Has to precede the calls of layout() and findChild() below: the check box, the name field
    // and the type list exist as widgets only in Qt's own dialog, not in the desktop's.
    setOption(DontUseNativeDialog, !IsOpening() || flags & FILE_IMAGE);
    setAcceptMode(IsOpening() ? AcceptOpen : AcceptSave);
    setFileMode(IsOpening() ? ExistingFile : AnyFile);
    if (flags & FILE_IMAGE) {
        auto* box = new QCheckBox(ToQString(UiText(kCommonExtensionsText)));
        SetControlId(box, kCommonExtensions);
        box->setChecked(m_commonOnly = GetProfileInt(kSection, kCommonOnlyEntry, 1));
        auto* grid = qobject_cast<QGridLayout*>(layout());
        grid->addWidget(box, grid->rowCount(), 1, 1, -1);
        connect(box, &QCheckBox::toggled, this, [this](bool on) {
            WriteProfileInt(kSection, kCommonOnlyEntry, m_commonOnly = on);
            // The name is read before InitFilters, because rebuilding the list can change the
            // selected entry and with it the extension in the field. m_nameBox is null in an open
            // dialog, which then has no name to correct.
            const CString name = m_nameBox ? FromQString(m_nameBox->text()) : CString();
            InitFilters();
            if (m_nameBox) OnTypeChange(name);
        });
    }
    InitFilters();
    if (IsOpening()) return;
    m_nameBox = findChild<QLineEdit*>("fileNameEdit");
    // Between these two signals Qt replaces any extension, also one that is a part of the name.
    connect(findChild<QComboBox*>("fileTypeCombo"), &QComboBox::currentIndexChanged, this,
            [this] { m_nameBeforeTypeChange = FromQString(m_nameBox->text()); });
    connect(this, &QFileDialog::filterSelected, this, [this] {
        // Taking the saved name also empties it, so that a later signal without a change of the
        // index before it falls back to the text in the field.
        const CString name = std::exchange(m_nameBeforeTypeChange, {});
        OnTypeChange(name.IsEmpty() ? FromQString(m_nameBox->text()) : name);
    });
}

bool CCustomFileDialog::Offers(const CFileExt& format) const {
    // A single requested format shuts out the others, even with FILE_DIALOG_ANY_FORMAT.
    if (m_requestedClass != kAllFormats && m_requestedClass != format.GetClass()) return false;
    if (m_flags & FILE_DIALOG_ANY_FORMAT) return true;
    const unsigned able = IsOpening() ? FILE_READABLE : FILE_WRITABLE;
    const unsigned hidden = IsOpening() ? FILE_READABLE_HIDDEN : FILE_WRITABLE_HIDDEN;
    // The comparison holds only if the able bit is set and the hidden bit is clear.
    return format.GetKindOf() & m_flags && (format.GetProperties() & (able | hidden)) == able;
}

// Runs again whenever the check box is toggled, so it starts by emptying both tables.
void CCustomFileDialog::InitFilters() {
    m_classes.clear();
    m_extensions.clear();
    QStringList filters, all;
    for (const CFileExt& format : fileGetRegisteredFiles()) {
        if (!Offers(format)) continue;
        const QStringList extensions = ToQString(format.GetExtension()).split('|', Qt::SkipEmptyParts);
        for (const QString& extension : extensions)
            m_extensions.emplace(FromQString(extension.toLower()), format.GetClass());
        all << extensions;
        // Skips only the entry. The extensions are already recorded, so a format that isn't common
        // is still recognised in a typed name and covered by the entry for all kinds.
        if (m_commonOnly && m_requestedClass == kAllFormats && !(format.GetProperties() & FILE_MAIN_FORMAT)) continue;
        m_classes.push_back(format.GetClass());
        filters << MakeFilter(ToQString(GetFormatName(format)) + " (*" + extensions.join(", *") + ")", extensions);
    }

    const LastFormat last = GetLastFormatSetting(m_flags);
    qsizetype selected = 0;
    // Positions count from 1, so 0 means that nothing is found yet. The first of these formats
    // with an entry wins: the remembered one, that of the given file, the usual one.
    if (!IsOpening()) // the last format may be one that is not listed
        for (const unsigned format :
             {unsigned(GetProfileInt(kSection, last.entry, last.usual)), fileGetClass(m_fileName), last.usual})
            if (!selected) selected = GetIndexFromFormat(format);
    m_startsWithFormat = selected > 0;
    // With two formats the list becomes: first, second, all kinds, all files. The size is 3 when
    // it is read, which selects "all kinds". The two added entries lie beyond the end of m_classes
    // and so have no format.
    if (IsOpening() && filters.size() > 1) {
        const QString listed = (all.join(';') + ';').left(kListedCharacters);
        filters << MakeFilter(ToQString(UiText(kAllKindsText)) + listed + "...)", all);
        selected = filters.size();
        filters << ToQString(UiText(kAllFilesText)) + " (*)";
    }
    setNameFilters(filters);
    if (selected > 0) selectNameFilter(filters[selected - 1]);
}

unsigned CCustomFileDialog::GetCurrentFormatClass() const {
    const auto* types = findChild<QComboBox*>("fileTypeCombo");
    // An index of -1 becomes a huge size_t and fails the range test below, which gives 0.
    const size_t index =
        types && testOption(DontUseNativeDialog) ? types->currentIndex() : nameFilters().indexOf(selectedNameFilter());
    return index < m_classes.size() ? m_classes[index] : 0;
}

unsigned CCustomFileDialog::GetIndexFromFormat(unsigned fileClass) const {
    const auto found = std::ranges::find(m_classes, fileClass);
    return found == m_classes.end() ? 0 : static_cast<unsigned>(found - m_classes.begin()) + 1;
}

// Several formats can share an extension. The selected entry's format wins if it is among them,
// then the one that fileGetClass names, and otherwise the one registered first.
unsigned CCustomFileDialog::FindFormat(const CString& name) const {
    const auto [first, last] = m_extensions.equal_range(fileGetExtension(name).MakeLower());
    for (const unsigned preferred : {GetCurrentFormatClass(), fileGetClass(name)})
        if (std::any_of(first, last, [&](const auto& entry) { return entry.second == preferred; })) return preferred;
    return first == last ? 0 : first->second;
}

bool CCustomFileDialog::IncludeFile(const CString& path) const {
    return path.IsEmpty() || fileDirectoryExists(path) || FindFormat(path);
}

void CCustomFileDialog::SetDefaultExtension(unsigned flags, const CString& extension) {
    RememberFormat(flags, fileGetClass(extension));
}

void CCustomFileDialog::ProposeName() {
    const QDir start(g_lastFolder.isEmpty() ? QDir::currentPath() : g_lastFolder);
    const CString name = fileIsTemporary(m_fileName) ? fileStripPath(m_fileName) : m_fileName;
    // A name with an absolute path comes back unchanged here; any other is placed in the start
    // folder.
    CString path = FromQString(start.absoluteFilePath(ToQString(name)));
    if (name.IsEmpty() || fileIsDirectory(path, false)) return setDirectory(ToQString(path));
    if (!IsOpening()) {
        // The extension is exchanged before the search for a unique name, since it decides which
        // existing files are in the way.
        path = fileRemoveExtension(path);
        if (m_startsWithFormat) path += fileGetMainExtension(GetCurrentFormatClass());
        if (m_makeUnique) path = fileCreateUniqueName(path, true);
    }
    setDirectory(ToQString(fileStripName(path)));
    selectFile(ToQString(fileStripPath(path)));
}

int CCustomFileDialog::DoModal() {
    ProposeName();
    if (RunModal(*this) != Accepted || selectedFiles().isEmpty()) {
        // accept may have set the format and Qt may still have kept the dialog open, for instance
        // to ask about overwriting, before the user cancelled.
        m_chosenClass = 0;
        return IDCANCEL;
    }
    const QString folder = QFileInfo(selectedFiles().first()).path();
    if (!fileIsTemporary(FromQString(folder))) g_lastFolder = folder;
    if (!IsOpening()) RememberFormat(m_flags, m_chosenClass);
    return IDOK;
}

void CCustomFileDialog::OnTypeChange(CString name) {
    const unsigned format = GetCurrentFormatClass();
    if (name.IsEmpty() || !format) return;
    // Only a known extension is replaced. If ".jpg" is selected, "plan.png" becomes "plan.jpg",
    // but "plan.v2" becomes "plan.v2.jpg" when no format has ".v2".
    if (FindFormat(name)) name = fileRemoveExtension(name);
    m_nameBox->setText(ToQString(name + fileGetMainExtension(format)));
}

void CCustomFileDialog::accept() {
    const CString path = FromQString(selectedFiles().value(0));
    if (IsOpening() || m_nameBox->text().isEmpty() || fileDirectoryExists(path)) return QFileDialog::accept();
    // A name without an extension is completed and goes straight on; one with an unknown extension
    // is completed too, but the dialog stays open.
    if (!FindFormat(path)) {
        const CString completed = FromQString(m_nameBox->text()) + fileGetMainExtension(GetCurrentFormatClass());
        m_nameBox->setText(ToQString(completed));
        if (!fileGetExtension(path).IsEmpty()) return; // the user may have meant a format: they confirm
    }
    // Asks for the selected file again, because the name field may have just been completed.
    m_chosenClass = FindFormat(FromQString(selectedFiles().value(0)));
    if (m_chosenClass) QFileDialog::accept();
}
