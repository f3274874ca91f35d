/*
 * Feeds the label markup and links and checks what becomes of them. One test hands the label's
 * text to a QTextDocument and reads the character formats from there, since the label itself only
 * shows them. The other clicks links while a catcher holds the desktop's URL handlers, so an
 * opened address ends up in a string and no program starts. Help links go another way, through a
 * handler set on the class.
 */
#include "zortools/ui/controls/CustomStatic.h"

#include "tests/TemporaryFolder.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/text/Markup.h"

#include <QDesktopServices>
#include <QTextCursor>
#include <QTextDocument>
#include <QUrl>
#include <gtest/gtest.h>

/// Stands in for the desktop's browser, mailer and file manager.
class CUrlCatcher : public QObject {
    Q_OBJECT
public:
    CUrlCatcher() {
        // Qt calls the handler by the method's name, so Open has to be a slot and keep this
        // spelling.
        for (const char* scheme : kSchemes) QDesktopServices::setUrlHandler(scheme, this, "Open");
    }
    // URL handlers belong to the whole process, so they are taken back before the object they
    // point to is gone.
    ~CUrlCatcher() override {
        for (const char* scheme : kSchemes) QDesktopServices::unsetUrlHandler(scheme);
    }
    Q_SLOT void Open(const QUrl& url) { opened = url.toString().toStdString(); }
    std::string opened;

private:
    static constexpr const char* kSchemes[] = {"https", "mailto", "file", "ssh", ""};
};

namespace {

TEST(CustomStatic, ShowsItsMarkup) {
    CCustomStatic label;
    // Tags may cross or close without having been opened. A font tag without attributes stays
    // visible as text, and a single closing tag ends both nested fonts, so "plain" has no colour
    // left.
    label.SetWindowText(L"</b><B>bold <i>both</B> slanted</i> <Font>x <font color=\"navy\" size=\"4\"><FONT "
                        L"BGCOLOR=\"255,255,0\">big</font> plain\n<strike>gone</strike> <img src=\"x\"> " +
                        EscapeMarkup(L"<a href=\"y\">"));
    QTextDocument document;
    document.setHtml(label.text());
    EXPECT_EQ(document.toPlainText().toStdString(),
              "bold both slanted <Font>x big plain\ngone <img src=\"x\"> <a href=\"y\">");
    const auto format = [&](const char* word) { return document.find(word).charFormat(); };
    EXPECT_TRUE(format("both").fontItalic() && format("both").font().bold());
    EXPECT_TRUE(format("slanted").fontItalic() && !format("slanted").font().bold());
    EXPECT_EQ(format("big").foreground().color(), QColor(0, 0, 128));
    EXPECT_EQ(format("big").background().color(), Qt::yellow);
    // A size of 4 adds four pixels to the label's own font.
    EXPECT_EQ(format("big").font().pixelSize(), label.fontInfo().pixelSize() + 4);
    EXPECT_FALSE(format("plain").hasProperty(QTextFormat::ForegroundBrush));
    EXPECT_TRUE(format("gone").fontStrikeOut());

    label.resize(1000, 10);
    const int wide = label.GetTextHeight();
    label.resize(100, 10);
    EXPECT_GT(label.GetTextHeight(), wide);
}

TEST(CustomStatic, LinksStartNoProgram) {
    unsetenv("DBUS_SESSION_BUS_ADDRESS");
    const TemporaryFolder folder;
    const CString program = folder.Write("a & \"b\"/run.sh", "");
    // An empty "opens" means that the click must reach no handler. Exploring a file opens the
    // folder it lies in, and a path below a file opens nothing.
    const struct {
        CString address;
        std::string opens;
    } cases[] = {
        {L"https://example.org/?a=1&b=hlp:2", "https://example.org/?a=1&b=hlp:2"},
        {L"www.example.org", "https://www.example.org"},
        {L"mailto:a@example.org", "mailto:a@example.org"},
        {L"explore:" + program, "file://" + folder.Path().string() + "/a & %22b%22"},
        {L"explore:" + program + L"/x", ""},
        {program, ""},
        {L"file://" + program, ""},
        {L"ssh://example.org", ""},
    };
    CCustomStatic label;
    label.resize(200, 50);
    Show(label);
    for (const auto& c : cases) {
        CUrlCatcher desktop;
        label.SetWindowText(L"<a href=\"" + EscapeMarkup(c.address) + L"\">a link to click</a>");
        Click(&label, QPoint(20, 8));
        EXPECT_EQ(QUrl(desktop.opened.c_str()), QUrl(c.opens.c_str())) << desktop.opened;
    }

    unsigned topic = 0;
    CCustomStatic::SetHelpHandler([&](unsigned asked) { topic = asked; });
    label.SetWindowText(L"<A HREF=\"hlp:42\">a link to click</A>");
    label.setEnabled(false);
    Click(&label, QPoint(20, 8));
    EXPECT_EQ(topic, 0u);
    label.setEnabled(true);
    Click(&label, QPoint(20, 8));
    EXPECT_EQ(topic, 42u);
    // The handler is static and refers to a local variable, so it must be cleared before the test
    // returns.
    CCustomStatic::SetHelpHandler({});
}

}

#include "CustomStaticTest.moc"
