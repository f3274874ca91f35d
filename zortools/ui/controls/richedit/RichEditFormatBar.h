#pragma once

#include <QPointer>
#include <QToolBar>
#include <map>

class CCustomFontCombo;
class CCustomRichEditCtrl;
class QComboBox;
class QTextCharFormat;

/// The bar's commands; also the numbers of their pictures and texts.
enum FormatBarCommand : unsigned {
    FORMAT_BOLD = 60100,
    FORMAT_ITALIC,
    FORMAT_UNDERLINE,
    FORMAT_COLOR,
    FORMAT_ALIGN_LEFT,
    FORMAT_ALIGN_CENTER,
    FORMAT_ALIGN_RIGHT,
    FORMAT_BULLETS,
    FORMAT_FONT_SIZE,
    FORMAT_FONT_NAME,
};

/// Font, size, style, colour, alignment and bullets for the selection of a rich edit, which it follows by itself. A
/// dialog puts it in the row above the edit.
class CRichEditFormatBar : public QToolBar {
    Q_OBJECT
public:
    explicit CRichEditFormatBar(CCustomRichEditCtrl& edit, QWidget* parent = nullptr);

    /// False for what is none of its commands.
    bool DoToolbarCmd(unsigned command);
    /// Partly checked where the selection is mixed.
    Qt::CheckState GetButtonState(FormatBarCommand button) const;
    /// Shows the selection's format in buttons and boxes.
    void SyncToView();
    /// The buttons alone.
    void UpdateToolbar();

protected:
    void OnParaAlign(Qt::Alignment alignment);
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void AddBox(QComboBox* box, FormatBarCommand command, void (CRichEditFormatBar::*apply)());
    void SetCharFormat(const QTextCharFormat& format);
    void OnColor();
    void OnBullet();
    void ApplyFontName();
    void ApplyFontSize();

    QPointer<CCustomRichEditCtrl> m_edit;
    CCustomFontCombo* m_fontName;
    QComboBox* m_fontSize;
    std::map<FormatBarCommand, QAction*> m_buttons;
};
