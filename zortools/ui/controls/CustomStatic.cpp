/*
 * Shows a small markup in a QLabel by translating it to HTML, and follows the links in it.
 * SetWindowText keeps the markup, and Translate builds the HTML from it again whenever the enabled
 * state, the palette or the font changes, since colours, sizes and links are written out in the
 * HTML. CTranslator walks from tag to tag while its fields hold the look of the next run of text.
 * A clicked link goes to GotoURL, which passes help topics to a handler shared by the labels.
 */
#include "zortools/ui/controls/CustomStatic.h"

#include "zortools/foundation/text/Markup.h"
#include "zortools/ui/drawing/EnhancedText.h"
#include "zortools/ui/drawing/NamedColors.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDesktopServices>
#include <QEvent>
#include <QFileInfo>
#include <QMap>
#include <QRegularExpression>
#include <QUrl>

namespace {

std::function<void(unsigned)> helpHandler;

QString Unescaped(const QString& text) { return ToQString(UnescapeMarkup(FromQString(text))); }

/// Turns the markup into HTML in which every run of text states its whole look.
class CTranslator {
public:
    explicit CTranslator(const QLabel& label) : m_label(label) {}

    QString Translate(const QString& markup) {
        static const QRegularExpression kTag("</?(?:[biu]|strike|[BIU]|STRIKE)>|</(?:font|a|FONT|A)>|<br>|<BR>|\r?\n|"
                                             "<(?:font|FONT|a href=|A HREF=)[^>]*>");
        qsizetype done = 0;
        for (const auto& match : kTag.globalMatch(markup)) {
            // The text before a tag goes out first, in the look that held up to there; only then
            // does the tag change the look. In "a<b>c</b>", "a" is written at depth 0 and "c" at
            // depth 1.
            AddRun(markup.sliced(done, match.capturedStart() - done));
            Apply(match.captured());
            done = match.capturedEnd();
        }
        AddRun(markup.sliced(done));
        // Without pre-wrap, HTML would fold several spaces into one.
        return "<span style=\"white-space:pre-wrap\">" + m_html + "</span>";
    }

private:
    void Apply(const QString& tag) {
        const QString lower = tag.toLower();
        if (lower == "<br>" || lower.endsWith('\n')) {
            m_html += "<br>";
        } else if (lower.startsWith("<font")) {
            ReadFont(tag);
        } else if (lower == "</font>") {
            m_font = {};
        } else if (lower.startsWith("<a ")) {
            // Takes everything after the first equals sign, so an address like "x?p=1" stays
            // whole. Unescaping comes last, so that only the enclosing quotes are removed and not
            // escaped ones.
            m_address = Unescaped(tag.section('=', 1).chopped(1).remove('"').trimmed());
        } else if (lower == "</a>") {
            m_address.clear();
        } else {
            // Opening and closing tags share one counter, so nested tags of a kind must all be
            // closed. The floor of 0 keeps a stray closing tag from cancelling a later opening
            // one.
            int& depth = m_depths[QString(lower).remove('/')];
            depth = std::max(0, depth + (lower.startsWith("</") ? -1 : 1));
        }
    }

    void ReadFont(const QString& tag) {
        static const QRegularExpression kAttribute(
            " (color|bgcolor|face|size|COLOR|BGCOLOR|FACE|SIZE) *= *\"([^\"]*)\"");
        // Changes only the attributes that the tag names. A second font tag before the closing one
        // therefore builds on the first: sizes "+2" and "+3" add up to 5 pixels. A size that isn't
        // a number counts as 0.
        for (const auto& match : kAttribute.globalMatch(tag)) {
            const QString name = match.captured(1).toLower(), value = match.captured(2);
            if (name == "face")
                m_font.face = QString(value).remove('\'').remove('\\').toHtmlEscaped();
            else if (name == "size")
                m_font.growth = std::clamp(m_font.growth + value.toShort(), -1000, 1000);
            else
                (name == "color" ? m_font.color : m_font.ground) =
                    ToQColor(CXNamedColors(FromQString(value)).GetColor());
        }
    }

    // A link's colour goes before that of the font tag. A background alone gets black or white
    // text: yellow has a grey value of 215 and gets black. A colour given together with a
    // background is used as it is, and one without goes through GetReadableColor. An invalid
    // result leaves the run in the label's own colour.
    QColor GetRunColor() const {
        const QColor plain = m_label.palette().color(m_label.foregroundRole());
        if (!m_address.isEmpty())
            return m_label.isEnabled() ? GetReadableColor(m_label.palette().color(QPalette::Link), plain) : plain;
        if (m_font.ground.isValid() && !m_font.color.isValid())
            return qGray(m_font.ground.rgb()) < 128 ? Qt::white : Qt::black;
        return m_font.ground.isValid() || !m_font.color.isValid() ? m_font.color
                                                                  : GetReadableColor(m_font.color, plain);
    }

    void AddRun(const QString& text) {
        if (text.isEmpty()) return;
        // Both kinds of line are gathered into one text-decoration, because a second declaration
        // would replace the first.
        QString style, lines;
        if (m_depths["<b>"]) style += "font-weight:bold;";
        if (m_depths["<i>"]) style += "font-style:italic;";
        if (m_depths["<u>"] || !m_address.isEmpty()) lines += " underline";
        if (m_depths["<strike>"]) lines += " line-through";
        if (!lines.isEmpty()) style += "text-decoration:" + lines + ';';
        if (const QColor color = GetRunColor(); color.isValid()) style += "color:" + color.name() + ';';
        if (m_font.ground.isValid()) style += "background-color:" + m_font.ground.name() + ';';
        if (!m_font.face.isEmpty()) style += "font-family:'" + m_font.face + "';";
        // With a font of 12 pixels, a growth of -20 still gives 1 pixel.
        if (m_font.growth)
            style += QString("font-size:%1px;").arg(std::max(1, m_label.fontInfo().pixelSize() + m_font.growth));

        // Tags were matched before this unescaping, so an escaped tag comes out as visible text,
        // and escaping for HTML keeps Qt from reading it as one.
        const QString run = "<span style=\"" + style + "\">" + Unescaped(text).toHtmlEscaped() + "</span>";
        const bool isLink = !m_address.isEmpty() && m_label.isEnabled();
        m_html += isLink ? "<a href=\"" + m_address.toHtmlEscaped() + "\">" + run + "</a>" : run;
    }

    const QLabel& m_label;
    QString m_html, m_address;
    QMap<QString, int> m_depths; // by opening tag
    struct {
        QColor color, ground;
        QString face;
        int growth = 0; // in pixels
    } m_font;
};

/// Asks the file manager to select the file; where none listens, only the folder opens.
bool ShowInFolder(const QFileInfo& file) {
    if (!QFileInfo(file.absolutePath()).isDir()) return false; // opening anything else might run it
    const QUrl folder = QUrl::fromLocalFile(file.absolutePath());
    if (qEnvironmentVariableIsEmpty("DBUS_SESSION_BUS_ADDRESS")) return QDesktopServices::openUrl(folder);

    const QString manager = "org.freedesktop.FileManager1";
    auto request = QDBusMessage::createMethodCall(manager, "/org/freedesktop/FileManager1", manager, "ShowItems");
    request << QStringList(QUrl::fromLocalFile(file.absoluteFilePath()).toString(QUrl::FullyEncoded)) << QString();
    auto* call = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(request));
    // The answer comes after this function has returned true, so a failure can only be made up for
    // here. The watcher has no parent and must delete itself.
    QObject::connect(call, &QDBusPendingCallWatcher::finished, [call, folder] {
        if (call->isError()) QDesktopServices::openUrl(folder);
        call->deleteLater();
    });
    return true;
}

}

CCustomStatic::CCustomStatic(QWidget* parent) : QLabel(parent) {
    setTextFormat(Qt::RichText);
    setWordWrap(true);
    setAlignment(Qt::AlignLeading | Qt::AlignTop);
    connect(this, &QLabel::linkActivated, [](const QString& address) { GotoURL(FromQString(address)); });
}

void CCustomStatic::SetWindowText(const CString& markup) {
    m_markup = markup;
    Translate();
}

void CCustomStatic::Translate() {
    setText(CTranslator(*this).Translate(ToQString(m_markup)));
    // A "<" in the text itself has been escaped, so this finds only real links. A disabled label
    // has none and takes no clicks.
    const bool hasLink = text().contains("<a ");
    setTextInteractionFlags(hasLink ? Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard
                                    : Qt::NoTextInteraction);
}

void CCustomStatic::changeEvent(QEvent* event) {
    const QEvent::Type type = event->type();
    if (type == QEvent::EnabledChange || type == QEvent::PaletteChange || type == QEvent::FontChange) Translate();
    QLabel::changeEvent(event);
}

COLORREF CCustomStatic::SetBkColor(COLORREF color) {
    const COLORREF before = GetBkColor();
    QPalette colors = palette();
    colors.setColor(backgroundRole(), ToQColor(color));
    // Raises a PaletteChange, at which changeEvent translates the markup again; SetTextColor
    // relies on the same.
    setPalette(colors);
    // A child widget doesn't paint its palette's background without this.
    setAutoFillBackground(true);
    return before;
}

COLORREF CCustomStatic::SetTextColor(COLORREF color) {
    const COLORREF before = GetTextColor();
    QPalette colors = palette();
    colors.setColor(foregroundRole(), ToQColor(color));
    setPalette(colors);
    return before;
}

void CCustomStatic::SetHelpHandler(std::function<void(unsigned)> handler) { helpHandler = std::move(handler); }

bool CCustomStatic::GotoURL(const CString& address) {
    // Only the first colon separates the scheme, so later ones stay in the rest: "explore:/a/b:c"
    // gives "/a/b:c".
    const QString whole = ToQString(address), scheme = whole.section(':', 0, 0).toLower(), rest = whole.section(':', 1);
    if (scheme == "hlp") {
        // A topic that isn't a number reaches the handler as 0. The result tells only whether
        // there is a handler.
        if (helpHandler) helpHandler(rest.toUInt());
        return bool(helpHandler);
    }
    if (scheme == "explore") return ShowInFolder(QFileInfo(rest));
    if (whole.startsWith("www.")) return QDesktopServices::openUrl(QUrl("https://" + whole));
    return (scheme == "http" || scheme == "https" || scheme == "mailto") && !rest.isEmpty() &&
           QDesktopServices::openUrl(QUrl(whole));
}
