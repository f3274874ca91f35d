/*
 * Shows the user a crash report and asks for an address and a description before it is sent. The
 * main dialog's links and buttons arrive as commands, which open the zip's place, show the
 * contents or check the address before the dialog may close. A second dialog lists the report's
 * files, and the selected row fills the fields and the preview below it. Rows and files are
 * matched by position alone.
 */
#include "zortools/shell/support/CrashDlg.h"

#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/Markup.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/shell/files/ShellInfo.h"
#include "zortools/shell/support/Texts.h"
#include "zortools/ui/controls/CustomStatic.h"

#include <QDesktopServices>
#include <QHeaderView>
#include <QStyle>
#include <QTreeWidget>

#include <fstream>

namespace {

bool IsAddress(const CString& text) { return text.Find(L'@') >= 0 && text.ReverseFind(L'.') > text.Find(L'@'); }

// Reads at most 32768 bytes, so a huge file can't hold up the dialog. A file that can't be opened
// gives an empty text.
QString ReadBeginning(const CString& path) {
    QByteArray bytes(32768, '\0');
    // gcount tells how much was really read; without the cut, a short file would be followed by
    // zero bytes.
    bytes.resize(std::ifstream(ToUtf8(path), std::ios::binary).read(bytes.data(), bytes.size()).gcount());
    if (!bytes.startsWith("\xFF\xFE")) return QString::fromUtf8(bytes);
    // The two bytes tested above are the byte order mark of little-endian UTF-16. Sizes are in
    // units of two bytes here, so a full buffer holds 16384 of them and an odd last byte is
    // dropped.
    return QString::fromUtf16(reinterpret_cast<const char16_t*>(bytes.constData()), bytes.size() / 2);
}

}

CCrashDlg::CCrashDlg(const CCrashReport& report, CWnd* parent) : CZorDialog(nullptr, parent), m_report(report) {
    setWindowFlag(Qt::WindowStaysOnTopHint, !parent); // of the program's windows, which hang
}

// The id serves both as the control's own and as the command that a click reports, which is why
// OnCommand can treat links like buttons.
QWidget* CCrashDlg::MakeLink(unsigned id, unsigned text) {
    CString markup = LoadStringW(text);
    markup.Replace(L"href=\"\"", L"href=\"#\""); // without a target it would be no link
    auto* const link = new CCustomStatic(markup);
    link->setWordWrap(false);
    connect(link, &QLabel::linkActivated, this, [this, id] { Report(id, BN_CLICKED); });
    return link;
}

void CCrashDlg::BuildDialog(CDialogBuilder& b) {
    const CString program = fileStripPath(m_report.program);
    auto* icon = new QLabel;
    // Looks for a theme icon named like the product in lower case, and falls back to the style's
    // critical sign.
    const QIcon picture =
        QIcon::fromTheme(ToQString(m_report.product).toLower(), style()->standardIcon(QStyle::SP_MessageBoxCritical));
    icon->setPixmap(picture.pixmap(ShellGetIconSize(false)));
    // The header is read as markup, so a "<" or "&" in the program's name has to be escaped.
    auto* const header = new CCustomStatic(FormatString(TEXT_CRASH_HEADER, EscapeMarkup(program)));
    header->SetBkColor(ToColorRef(palette().color(QPalette::Base)));
    header->setMargin(fontMetrics().height() / 2);

    b.Title(program);
    b.Row().Add(kIcon, icon).Add(kHeader, header).MinSize(60).Grow();
    b.Row().Add(kConfidential, new CCustomStatic(TEXT_CRASH_CONFIDENTIAL)).Grow();
    b.Row().Add(kContentLink, MakeLink(kContentLink, TEXT_CRASH_CONTENT_LINK));
    b.Gap().Add(kZipLink, MakeLink(kZipLink, TEXT_CRASH_ZIP_LINK));
    b.Row().Paragraph(TEXT_CRASH_DESCRIBE);
    b.Row(TEXT_CRASH_ADDRESS).Edit(kAddress);
    b.Row().Text(TEXT_CRASH_DESCRIPTION);
    b.Row().MultiLineEdit(kDescription, 5).Name(TEXT_CRASH_DESCRIPTION);
    b.Row().Add(kAnswer, new CCustomStatic(TEXT_CRASH_ANSWER)).Grow();
    b.Row().Add(kThanks, new CCustomStatic(TEXT_CRASH_THANKS)).Grow();
    b.Ok(TEXT_CRASH_SEND).Cancel(m_report.flags & CRASH_EXITS ? TEXT_CRASH_EXIT : TEXT_CRASH_CONTINUE);
    b.BottomButton(kExplore, TEXT_CRASH_EXPLORE);
    GetDlgItem(kAddress)->setFocus();
}

void CCrashDlg::ExchangeData() {
    ExchangeString(kAddress, m_address);
    ExchangeString(kDescription, m_description);
}

// An address may be left empty, but a malformed one keeps the dialog open: the base class doesn't
// get to see that OK. Commands not handled here go on to it.
void CCrashDlg::OnCommand(unsigned ctrlId, unsigned notifyCode) {
    if (ctrlId == kZipLink || ctrlId == kExplore) {
        CCustomStatic::GotoURL(L"explore:" + m_report.zip);
    } else if (ctrlId == kContentLink) {
        CCrashInfoDlg(m_report.files, this).DoModal();
    } else if (const CString address = GetText(kAddress); ctrlId == IDOK && !address.IsEmpty() && !IsAddress(address)) {
        WarningBox(fileStripPath(m_report.program), LoadStringW(TEXT_INVALID_ADDRESS));
        PostFocus(kAddress);
    } else {
        CZorDialog::OnCommand(ctrlId, notifyCode);
    }
}

void CCrashInfoDlg::BuildDialog(CDialogBuilder& b) {
    // Must match the place of the size among the titles and in the cells of each row, counted from
    // 0.
    constexpr int kSizeColumn = 3;
    auto* list = new QTreeWidget;
    list->setRootIsDecorated(false);
    QStringList titles;
    for (const unsigned text : {TEXT_COLUMN_NAME, TEXT_COLUMN_DESCRIPTION, TEXT_COLUMN_TYPE, TEXT_COLUMN_SIZE})
        titles << ToQString(LoadStringW(text));
    list->setHeaderLabels(titles);
    list->headerItem()->setTextAlignment(kSizeColumn, Qt::AlignRight | Qt::AlignVCenter);
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    for (const auto& [path, description] : m_files) {
        // Whole kilobytes, rounded down: 2047 bytes show as 1 and 1023 as 0. A file that has
        // vanished keeps its row, with the size left blank.
        const CString size = fileExists(path) ? FormatString(TEXT_KILOBYTES, fileGetSize(path) / 1024) : CString();
        auto* row = new QTreeWidgetItem(list, {ToQString(fileStripPath(path)), ToQString(description),
                                               ToQString(ShellGetType(path)), ToQString(size)});
        row->setIcon(0, ShellGetIcon(path));
        row->setTextAlignment(kSizeColumn, Qt::AlignRight | Qt::AlignVCenter);
    }
    // The row's index is the file's index, so the list must stay in the order of m_files; sorting
    // it would show the wrong files.
    const auto fileOf = [this, list](QTreeWidgetItem* row) { return m_files[size_t(list->indexOfTopLevelItem(row))]; };
    connect(list, &QTreeWidget::currentItemChanged, this, [this, fileOf](QTreeWidgetItem* row) {
        // There is no current row when the list loses its selection, and then the fields stay as
        // they are.
        if (row) ShowFile(fileOf(row));
    });
    connect(list, &QTreeWidget::itemDoubleClicked, this, [fileOf](QTreeWidgetItem* row) {
        QDesktopServices::openUrl(QUrl::fromLocalFile(ToQString(fileOf(row).path)));
    });

    b.Title(TEXT_CRASH_REPORT);
    b.Row().Add(kList, list).Name(TEXT_CRASH_REPORT).MinSize(80, 6).Grow();
    b.Row(TEXT_CRASH_FILE_NAME).Edit(kName).ReadOnly();
    b.Row(TEXT_CRASH_FILE_DESCRIPTION).Text({}, kDescription).Grow();
    b.Row().MultiLineEdit(kPreview, 14).Name(TEXT_CRASH_PREVIEW).ReadOnly();
    b.Ok();
}

void CCrashInfoDlg::OnInitDialog() {
    CZorDialog::OnInitDialog();
    auto* list = GetDlgItem<QTreeWidget>(kList);
    // Selecting the first row triggers ShowFile, which writes to fields that BuildDialog adds
    // after the list. It therefore has to wait until the dialog is built. An empty list has no
    // first item, and nothing is shown.
    list->setCurrentItem(list->topLevelItem(0));
}

void CCrashInfoDlg::ShowFile(const CReportFile& file) {
    SetText(kName, file.path);
    SetText(kDescription, file.description);
    SetText(kPreview, FromQString(ReadBeginning(file.path)));
}
