#pragma once

#include "platform/ui/QtText.h"
#include "platform/ui/UiText.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QLabel>

#include <functional>

/// A wrapped text with a markup of its own, whose tags are all in lower or all in upper case: <b>, <i>, <u>, <strike>,
/// <font color="..." bgcolor="..." face="..." size="+2"> (which doesn't nest), <a href="..."> and <br>. Colours are
/// read by `CXNamedColors`. Anything else is text; outside text goes through `EscapeMarkup`.
class CCustomStatic : public QLabel {
    Q_OBJECT
    Q_PROPERTY(QString markup READ GetMarkup WRITE SetMarkup) // what its dialog reads and sets
public:
    explicit CCustomStatic(QWidget* parent = nullptr);
    explicit CCustomStatic(const UiText& markup) : CCustomStatic() { SetWindowText(markup); }

    void SetWindowText(const CString& markup);
    const CString& GetWindowText() const { return m_markup; }
    /// At the present width.
    int GetTextHeight() const { return heightForWidth(width()); }

    /// Both return the colour before.
    virtual COLORREF SetBkColor(COLORREF color);
    virtual COLORREF SetTextColor(COLORREF color);
    COLORREF GetBkColor() const { return ToColorRef(palette().color(backgroundRole())); }
    COLORREF GetTextColor() const { return ToColorRef(palette().color(foregroundRole())); }

    /// Follows a link: a web or mail address, "hlp:" with a help topic's number, or "explore:" with a file to show in
    /// its folder. False for all else, so that no link starts a program.
    static bool GotoURL(const CString& address);
    /// What opens a help topic.
    static void SetHelpHandler(std::function<void(unsigned topic)> handler);

protected:
    void changeEvent(QEvent* event) override;

private:
    QString GetMarkup() const { return ToQString(m_markup); }
    void SetMarkup(const QString& markup) { SetWindowText(FromQString(markup)); }
    void Translate();

    CString m_markup;
};
