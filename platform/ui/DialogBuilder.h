#pragma once

#include "platform/ui/UiText.h"

#include <QWidget>
#include <functional>
#include <memory>

class CSection;

/// Lays a dialog out from top to bottom. Controls are known by their numbers (see Controls.h), texts are given by
/// number or as they are, and Tab follows the order of the calls:
///
///     b.Title(kResizeText);
///     b.Section(kSizeSection, kSizeText);
///     b.Row(kWidthText).Number(kWidth).Spin().Text(kPixelsText);
///     b.Row(kFilterText).Combo(kFilter, kFilterNamesText);
///     b.Row().Check(kKeepRatio, kKeepRatioText);
///     b.EndSection();
///     b.Row().Add(kPreview, new CPreview).Name(kPreviewText).Grow().Tall();
///     b.OkCancel();
///
/// A control is named, for those who cannot see it, after the label, text or section before it.
class CDialogBuilder {
public:
    using SectionMaker = std::function<CSection*()>;

    /// `host` has no layout yet and will own the controls. Sections are plain ones unless a maker is given.
    explicit CDialogBuilder(QWidget& host, SectionMaker makeSection = {});
    ~CDialogBuilder();

    CDialogBuilder& Title(const UiText& title);

    // Structure. What is still open at the end needs no closing.

    /// Starts a row.
    CDialogBuilder& Row();
    /// Starts a row with the label of its first control ("&" marks its key). The labels of rows line up.
    CDialogBuilder& Row(const UiText& label, unsigned labelId = 0);
    /// Sets the row in, as one that depends on the row above.
    CDialogBuilder& Indent();
    /// What follows in the row goes to its right end; a second gap at the end centres it.
    CDialogBuilder& Gap();
    /// Starts a section, which owns the rows up to its end; it ends a section that is open in the same column.
    CDialogBuilder& Section(unsigned id, const UiText& caption);
    /// Gives the open section a toggle that folds it.
    CDialogBuilder& Foldable(bool unfolded);
    CDialogBuilder& EndSection();
    /// Starts the first of several columns side by side, each with rows and sections of its own.
    CDialogBuilder& Columns();
    CDialogBuilder& NextColumn();
    CDialogBuilder& EndColumns();
    /// An empty row between two groups of rows.
    CDialogBuilder& Space();
    /// Puts the spare height below the rows, not between them.
    CDialogBuilder& KeepRowsAtTop();

    // Controls; each joins the open row.

    /// The label of the next control.
    CDialogBuilder& Label(const UiText& text, unsigned id = 0);
    /// A plain text (QLabel).
    CDialogBuilder& Text(const UiText& text, unsigned id = 0);
    /// A plain text that wraps.
    CDialogBuilder& Paragraph(const UiText& text, unsigned id = 0);
    /// One of our pictures (QLabel).
    CDialogBuilder& Picture(unsigned pictureId, unsigned id = 0);
    /// A QLineEdit that grows with the dialog.
    CDialogBuilder& Edit(unsigned id);
    /// A short QLineEdit.
    CDialogBuilder& Number(unsigned id, int digits = 8);
    /// Arrows (CUpDown) for the edit before.
    CDialogBuilder& Spin(unsigned id = 0);
    /// A QPlainTextEdit.
    CDialogBuilder& MultiLineEdit(unsigned id, int lines = 4);
    CDialogBuilder& Check(unsigned id, const UiText& text);
    /// Radio buttons exclude one another up to the next section, column or `NewGroup`.
    CDialogBuilder& Radio(unsigned id, const UiText& text);
    CDialogBuilder& NewGroup();
    CDialogBuilder& Button(unsigned id, const UiText& text);
    /// One that does its own work, and never takes the default button's place.
    CDialogBuilder& Button(unsigned id, const UiText& text, std::function<void()> onClick);
    /// A QComboBox to choose from; "|" separates the items.
    CDialogBuilder& Combo(unsigned id, const UiText& items = {});
    /// A QListWidget.
    CDialogBuilder& List(unsigned id, int lines = 6);
    CDialogBuilder& Slider(unsigned id, int minimum = 0, int maximum = 100);
    /// A QDateTimeEdit that shows the date.
    CDialogBuilder& Date(unsigned id);
    /// A QProgressBar from 0 to 100, without text.
    CDialogBuilder& Progress(unsigned id);
    /// The same for work of unknown length.
    CDialogBuilder& Busy(unsigned id);
    /// Any widget. The host takes it over; it may also be a member of the dialog's class.
    CDialogBuilder& Add(unsigned id, QWidget* control);

    // The control that was added last.

    /// Takes spare width, as edits, lists, sliders and paragraphs do anyway; see `SetGrowth`.
    CDialogBuilder& Grow(int share = 1);
    /// Takes spare height, as lists do anyway.
    CDialogBuilder& Tall(int share = 1);
    /// At least so many characters wide and lines high.
    CDialogBuilder& MinSize(int characters, int lines = 0);
    CDialogBuilder& Name(const UiText& accessibleName);
    CDialogBuilder& Tip(const UiText& toolTip);
    CDialogBuilder& ReadOnly();
    CDialogBuilder& Disabled(bool disabled = true);
    CDialogBuilder& Hidden();
    CDialogBuilder& Bold();
    /// Centres a text in the width of the row.
    CDialogBuilder& Centred();
    /// The button that Enter presses.
    CDialogBuilder& Default();
    QWidget* Last() const;
    /// Keeps a pointer to it.
    template <class T> CDialogBuilder& As(T*& control) {
        control = qobject_cast<T*>(Last());
        return *this;
    }

    // The buttons at the bottom, which the desktop puts in its own order. They come last.

    /// `IDOK`, the default button. Without a text it has the desktop's.
    CDialogBuilder& Ok(const UiText& text = {});
    /// `IDCANCEL`.
    CDialogBuilder& Cancel(const UiText& text = {});
    CDialogBuilder& OkCancel() { return Ok().Cancel(); }
    enum ButtonRole { accepting, rejecting, acting };
    CDialogBuilder& BottomButton(unsigned id, const UiText& text, ButtonRole role = acting);

private:
    struct State;
    std::unique_ptr<State> m_state;
};
