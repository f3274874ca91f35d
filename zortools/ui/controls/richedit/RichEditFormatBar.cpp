/*
 * Keeps a toolbar and a rich text edit in step. Moving the cursor or the selection in the edit
 * runs SyncToView, which reads the formats and sets the buttons and both boxes; commands and box
 * entries go the other way and change the text. The state is computed from the selection each
 * time, and the buttons only show it. Most entry points test `m_edit` first, and the small command
 * handlers rely on their callers for that.
 */
#include "zortools/ui/controls/richedit/RichEditFormatBar.h"

#include "platform/ui/Controls.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/richedit/CustomFontCombo.h"
#include "zortools/ui/controls/richedit/CustomRichEditCtrl.h"

#include <QColorDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTextBlock>
#include <QTextList>
#include <optional>

namespace {

constexpr int kSizes[] = {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};
constexpr int kSmallestSize = 4, kLargestSize = 144, kSizeOfNoNumber = 8;

// Returns at least the paragraph where the selection starts. One that begins exactly at the
// selection's end is left out: with paragraphs at 0 and 10, a selection from 3 to 10 gives the
// first only, and one from 3 to 11 gives both.
std::vector<QTextBlock> SelectedParagraphs(const QTextEdit& edit) {
    const QTextCursor cursor = edit.textCursor();
    std::vector<QTextBlock> blocks{edit.document()->findBlock(cursor.selectionStart())};
    for (QTextBlock next; (next = blocks.back().next()).isValid() && next.position() < cursor.selectionEnd();)
        blocks.push_back(next);
    return blocks;
}

std::vector<QFont> SelectedFonts(const QTextEdit& edit) {
    const QTextCursor cursor = edit.textCursor();
    const QFont base = edit.document()->defaultFont();
    std::vector<QFont> fonts;
    for (const QTextBlock& block : SelectedParagraphs(edit)) {
        for (auto piece = block.begin(); cursor.hasSelection() && !piece.atEnd(); ++piece) {
            const QTextFragment run = piece.fragment();
            // Takes runs that overlap the selection; one that merely touches it does not count. A
            // run from 5 with length 4 ends at 9, so it is left out when the selection starts at
            // 9.
            if (run.position() < cursor.selectionEnd() && run.position() + run.length() > cursor.selectionStart())
                fonts.push_back(run.charFormat().font().resolve(base));
        }
    }
    // Without a selection, or with only empty paragraphs in it, the format for newly typed text
    // counts. The result is thus never empty, which Common needs.
    if (fonts.empty()) fonts.push_back(edit.currentCharFormat().font().resolve(base));
    return fonts;
}

/// What all have in common; nothing when they differ.
template <class Values, class Property> auto Common(const Values& values, Property property) {
    // `values` must not be empty, as the first one is the measure for the rest.
    std::optional common = std::invoke(property, values.front());
    for (const auto& value : values)
        if (common != std::invoke(property, value)) return decltype(common)();
    return common;
}

// No common value means a mixed selection, such as bold beside normal text, and gives the partial
// state.
template <class Value> Qt::CheckState StateOf(const std::optional<Value>& common, Value down) {
    return !common ? Qt::PartiallyChecked : *common == down ? Qt::Checked : Qt::Unchecked;
}

Qt::Alignment AlignmentOf(FormatBarCommand button) {
    return button == FORMAT_ALIGN_LEFT    ? Qt::AlignLeft
           : button == FORMAT_ALIGN_RIGHT ? Qt::AlignRight
                                          : Qt::AlignHCenter;
}

}

CRichEditFormatBar::CRichEditFormatBar(CCustomRichEditCtrl& edit, QWidget* parent)
    : QToolBar(parent), m_edit(&edit), m_fontName(new CCustomFontCombo), m_fontSize(new QComboBox) {
    setIconSize(GetPictureSize(FORMAT_BOLD));
    m_fontSize->setEditable(true);
    m_fontSize->setInsertPolicy(QComboBox::NoInsert);
    m_fontSize->setMinimumContentsLength(4);
    m_fontSize->setCompleter(nullptr); // "2" is not the start of "20"
    for (const int size : kSizes) m_fontSize->addItem(QString::number(size));
    AddBox(m_fontName, FORMAT_FONT_NAME, &CRichEditFormatBar::ApplyFontName);
    AddBox(m_fontSize, FORMAT_FONT_SIZE, &CRichEditFormatBar::ApplyFontSize);
    // Relies on the ids being consecutive in this order; each one also selects the button's text
    // and its picture.
    for (unsigned id = FORMAT_BOLD; id <= FORMAT_BULLETS; ++id) {
        if (id == FORMAT_BOLD || id == FORMAT_ALIGN_LEFT || id == FORMAT_BULLETS) addSeparator();
        QAction* const button = addAction(ToQString(LoadStringW(id)), this, [this, id] { DoToolbarCmd(id); });
        // The colour button opens a dialog and has no state to show.
        button->setCheckable(id != FORMAT_COLOR);
        m_buttons[FormatBarCommand(id)] = button;
    }
    connect(&edit, &QTextEdit::selectionChanged, this, &CRichEditFormatBar::SyncToView);
    connect(&edit, &QTextEdit::cursorPositionChanged, this, &CRichEditFormatBar::SyncToView);
    // A text change refreshes the buttons only; the boxes follow the cursor and the selection.
    connect(&edit, &QTextEdit::textChanged, this, &CRichEditFormatBar::UpdateToolbar);
    // The edit is watched for being enabled or disabled, the boxes for keys and loss of focus.
    edit.installEventFilter(this);
    SyncToView();
}

void CRichEditFormatBar::AddBox(QComboBox* box, FormatBarCommand command, void (CRichEditFormatBar::*apply)()) {
    SetControlId(box, command);
    box->setAccessibleName(ToQString(LoadStringW(command)));
    box->installEventFilter(this);
    addWidget(box);
    // `activated` comes only from a choice by the user, so the changes that SyncToView makes in
    // the boxes do not format the text.
    connect(box, &QComboBox::activated, this, [this, apply] {
        if (!m_edit) return;
        (this->*apply)();
        m_edit->setFocus();
    });
}

bool CRichEditFormatBar::eventFilter(QObject* watched, QEvent* event) {
    auto* const box = qobject_cast<QComboBox*>(watched);
    if (!m_edit) return false;
    if (!box && event->type() == QEvent::EnabledChange) UpdateToolbar();
    // A typed entry is applied when the box loses focus. Enter therefore only moves the focus to
    // the edit, and this branch does the work.
    if (box && event->type() == QEvent::FocusOut && box->lineEdit()->isModified())
        box == m_fontSize ? ApplyFontSize() : ApplyFontName();
    if (!box || event->type() != QEvent::KeyPress) return false;

    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key != Qt::Key_Escape && key != Qt::Key_Return && key != Qt::Key_Enter) return false;
    // Restoring the text also clears the modified mark, so the loss of focus that follows applies
    // nothing.
    if (key == Qt::Key_Escape) SyncToView();
    m_edit->setFocus();
    // The key is consumed, so that neither the box nor a surrounding dialog acts on it.
    return true;
}

Qt::CheckState CRichEditFormatBar::GetButtonState(FormatBarCommand button) const {
    if (!m_edit || !m_edit->isEnabled()) return Qt::Unchecked;
    const auto alignment = [](const QTextBlock& block) { return block.blockFormat().alignment(); };
    const auto hasBullet = [](const QTextBlock& block) { return block.textList() != nullptr; };
    switch (button) {
    case FORMAT_BOLD: return StateOf(Common(SelectedFonts(*m_edit), &QFont::bold), true);
    case FORMAT_ITALIC: return StateOf(Common(SelectedFonts(*m_edit), &QFont::italic), true);
    case FORMAT_UNDERLINE: return StateOf(Common(SelectedFonts(*m_edit), &QFont::underline), true);
    case FORMAT_ALIGN_LEFT:
    case FORMAT_ALIGN_CENTER:
    case FORMAT_ALIGN_RIGHT: return StateOf(Common(SelectedParagraphs(*m_edit), alignment), AlignmentOf(button));
    case FORMAT_BULLETS: return StateOf(Common(SelectedParagraphs(*m_edit), hasBullet), true);
    default: return Qt::Unchecked;
    }
}

void CRichEditFormatBar::UpdateToolbar() {
    setEnabled(m_edit && m_edit->isEnabled());
    for (const auto& [command, button] : m_buttons) {
        const Qt::CheckState state = GetButtonState(command);
        const QIcon icon = LoadPicture(command);
        // A click has already toggled the button by itself; this sets it back to what the text
        // really has. It does not trigger the command again.
        button->setChecked(state == Qt::Checked);
        // A button can only be on or off, so a mixed selection is shown by the greyed picture.
        button->setIcon(state == Qt::PartiallyChecked ? icon.pixmap(iconSize(), devicePixelRatio(), QIcon::Disabled)
                                                      : icon);
    }
}

void CRichEditFormatBar::SyncToView() {
    UpdateToolbar();
    if (!m_edit) return;
    const std::vector<QFont> fonts = SelectedFonts(*m_edit);
    // Different typefaces give an empty name, which leaves the edit field blank.
    m_fontName->SetSelFont(FromQString(Common(fonts, &QFont::family).value_or(QString())));
    const std::optional size = Common(fonts, &QFont::pointSize);
    const QString text = size ? QString::number(*size) : QString();
    // The index must be set first, because it rewrites the edit field. A size such as 13, which is
    // not in the list, selects nothing but is still shown by the next line.
    m_fontSize->setCurrentIndex(m_fontSize->findText(text));
    m_fontSize->setEditText(text);
}

bool CRichEditFormatBar::DoToolbarCmd(unsigned command) {
    if (!m_edit || command < FORMAT_BOLD || command > FORMAT_FONT_NAME) return false;
    const auto button = FormatBarCommand(command);
    // A mixed selection counts as off: the first click makes all of it bold, the second makes it
    // normal.
    const bool on = GetButtonState(button) != Qt::Checked;
    QTextCharFormat format;
    if (button == FORMAT_BOLD) format.setFontWeight(on ? QFont::Bold : QFont::Normal);
    if (button == FORMAT_ITALIC) format.setFontItalic(on);
    if (button == FORMAT_UNDERLINE) format.setFontUnderline(on);
    // The format stays empty for the other commands, which have their own handlers below.
    if (!format.isEmpty()) SetCharFormat(format);
    if (button == FORMAT_COLOR) OnColor();
    if (button >= FORMAT_ALIGN_LEFT && button <= FORMAT_ALIGN_RIGHT) OnParaAlign(AlignmentOf(button));
    if (button == FORMAT_BULLETS) OnBullet();
    UpdateToolbar();
    return true;
}

// Merging changes only the properties that `format` sets, so making text bold keeps its differing
// sizes and colours.
void CRichEditFormatBar::SetCharFormat(const QTextCharFormat& format) { m_edit->mergeCurrentCharFormat(format); }

void CRichEditFormatBar::OnParaAlign(Qt::Alignment alignment) { m_edit->setAlignment(alignment); }

void CRichEditFormatBar::OnColor() {
    const QColor color = QColorDialog::getColor(m_edit->textColor(), this);
    // The colour is invalid if the user cancels. The edit is tested again because it may have gone
    // while the dialog ran its own event loop.
    if (color.isValid() && m_edit) m_edit->setTextColor(color);
}

void CRichEditFormatBar::OnBullet() {
    QTextCursor cursor = m_edit->textCursor();
    // If some or all of the paragraphs lack a bullet, all of them join one new list.
    if (GetButtonState(FORMAT_BULLETS) != Qt::Checked) return void(cursor.createList(QTextListFormat::ListDisc));
    // Makes the removal from all paragraphs a single undo step.
    cursor.beginEditBlock();
    for (const QTextBlock& block : SelectedParagraphs(*m_edit)) {
        QTextBlockFormat plain;
        plain.setAlignment(block.blockFormat().alignment());
        // The list exists, as the checked state means that every selected paragraph has one.
        // Removal comes before the plain format, since it can leave the list's indentation on the
        // paragraph.
        block.textList()->remove(block);
        QTextCursor(block).setBlockFormat(plain);
    }
    cursor.endEditBlock();
}

void CRichEditFormatBar::ApplyFontName() {
    // An unknown name changes nothing in the text, and SyncToView then puts the real name back
    // into the box.
    if (QFont font; m_fontName->GetSelFont(font) >= 0) {
        QTextCharFormat format;
        format.setFontFamilies({font.family()});
        SetCharFormat(format);
    }
    SyncToView();
}

void CRichEditFormatBar::ApplyFontSize() {
    // Reads the leading whole number: "12.5" gives 12, "2" is raised to 4, "500" is lowered to
    // 144, and "abc" reads as 0 and so gives 8.
    const long typed = std::strtol(qPrintable(m_fontSize->currentText()), nullptr, 10);
    QTextCharFormat format;
    format.setFontPointSize(typed == 0 ? kSizeOfNoNumber
                                       : double(std::clamp<long>(typed, kSmallestSize, kLargestSize)));
    SetCharFormat(format);
    SyncToView();
}
