/*
 * Exercises the rich edit control and the windows around it by loading RTF or plain text, acting
 * as a user would and comparing the text and formats that result. One RTF sample serves both the
 * read and write test and the format bar test, and TextOf turns the control's whole content into a
 * string. The tag tests fill a CTags and let it scan the control or build a menu. Menus and tip
 * dialogs block their caller, so the keys and clicks that answer them are queued before the call
 * that opens them.
 */
#include "tests/TemporaryFolder.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/tags/Tags.h"
#include "zortools/ui/controls/richedit/CustomFontCombo.h"
#include "zortools/ui/controls/richedit/RichEditFormatBar.h"
#include "zortools/ui/controls/richedit/TagPicker.h"
#include "zortools/ui/controls/richedit/TipOfTheDay.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QTextBlock>
#include <QTimer>
#include <QVBoxLayout>
#include <fstream>
#include <gtest/gtest.h>

namespace {

constexpr char kSample[] = R"({\rtf1\ansi{\fonttbl{\f0\fswiss Sans;}{\f1{\*\panose 02}Some Serif;}})"
                           R"({\colortbl ;\red255\green0\blue0;}{\*\generator x;}{\info{\title no}})"
                           R"(\pard\qc caf\'e9 {\b\f1\fs28\cf1 \u8364?\{}\par)"
                           R"(\pard{\pntext\'b7\tab}{\*\pn\pnlvlblt{\pntxtb\'b7}}\fi-360\li360 a\tab b\line c\par)"
                           R"(\pard\uc2\u-10179??\u-8704?? end\par})";

CString TextOf(const CCustomRichEditCtrl& edit) { return edit.GetTextRange(0, edit.GetTextLength()); }

TEST(RichEdit, ReadsRtfAndWritesItBack) {
    CCustomRichEditCtrl edit;
    CStringA rtf = kSample;
    // The second round reads what GetRtfTxtFromRichEdit wrote at the end of the first, so the same
    // checks cover reader and writer.
    for (const char* round : {"as given", "as written"}) {
        SCOPED_TRACE(round);
        SetRtfTxtToRichEdit(edit, rtf);
        EXPECT_EQ(TextOf(edit), L"café €{\na\tb\nc\n\U0001F600 end");
        // Position 5 is the euro sign, the first character of the bold group. \fs counts half
        // points, so \fs28 gives 14.
        edit.SetSel(5, 6);
        EXPECT_EQ(edit.fontWeight(), QFont::Bold);
        EXPECT_EQ(edit.fontPointSize(), 14);
        EXPECT_EQ(edit.textColor(), Qt::red);
        EXPECT_EQ(edit.currentFont().family(), "Some Serif");
        EXPECT_EQ(edit.alignment(), Qt::AlignHCenter);
        // Only the middle paragraph carries the \pntext and \pn groups; it must become a real
        // list, with the bullet absent from the text.
        for (const int line : {0, 1, 2})
            EXPECT_EQ(edit.document()->findBlockByNumber(line).textList() != nullptr, line == 1);
        GetRtfTxtFromRichEdit(edit, rtf);
    }
    // Cuts the sample at every length, also inside groups, control words and hex escapes. Reading
    // must still end, and never yield more characters than it was given bytes.
    for (int length = 0; length < int(sizeof kSample); ++length) {
        SetRtfTxtToRichEdit(edit, CStringA(kSample, length));
        EXPECT_LE(edit.GetTextLength(), length);
    }
}

TEST(RichEdit, ReadsBytesInTheCodePageOfTheirFont) {
    const struct {
        const char *name, *rtf;
        const wchar_t* expected;
    } cases[] = {
        {"the document's", R"(\ansicpg1251{\fonttbl{\f0 A;}}\f0\'cf\'f0)", L"Пр"},
        {"the usual font's", R"(\ansicpg1252\deff3{\fonttbl{\f3\fcharset204 A;}}\'cf\'f0)", L"Пр"},
        {"of one font among others",
         R"({\fonttbl{\f0\fcharset0 A;}{\f1\fcharset238 B;}}\'e9{\f1\'b3 \b\'b3}\'b3\f1\'b3\plain\'b3)", L"éł ł³ł³"},
        {"of several bytes", R"({\fonttbl{\f0\fcharset128 A;}}\f0 a\'83\'65\'83X\uc2\u12488\'83g)", L"aテスト"},
        {"unknown", R"(\ansicpg12345\'e9)", L"é"},
    };
    CCustomRichEditCtrl edit;
    for (const auto& c : cases) {
        SetRtfTxtToRichEdit(edit, ("{\\rtf1\\ansi" + std::string(c.rtf) + "}").c_str());
        EXPECT_EQ(TextOf(edit), c.expected) << c.name;
    }
}

TEST(RichEdit, ImportsFilesByTheirExtension) {
    const TemporaryFolder folder;
    CCustomRichEditCtrl edit;
    const auto load = [&](const char* name, const char* content, bool clear = false) {
        const auto path = std::filesystem::path(folder.Path()) / name;
        // The temporary stream is closed at the end of this statement, so the content is on disk
        // before the control reads it.
        std::ofstream(path) << content;
        EXPECT_TRUE(LoadFileInRichEdit(FromUtf8(path.string()), edit, clear));
        return TextOf(edit);
    };
    // The extension decides, not the content: RTF source in a .txt file stays literal. CR LF
    // becomes one line break, and the last line gets one too.
    EXPECT_EQ(load("a.txt", "{\\rtf1 a}\r\nb"), L"{\\rtf1 a}\nb\n");
    EXPECT_EQ(load("a.RTF", "{\\rtf1 a}"), L"a");
    // An empty file leaves the former text in place unless clear is set.
    EXPECT_EQ(load("b.txt", ""), L"a");
    EXPECT_EQ(load("b.txt", "", true), L"");
    EXPECT_FALSE(LoadFileInRichEdit(L"/no/such/file", edit, true));
}

TEST(RichEdit, ReplacesTagsInPlace) {
    CTags tags;
    CTags::InitTags(tags);
    tags.InsertTag(L"<v>", TAGDATA_TEXT, 1, 1, "", 0);
    tags.InsertTag(L"<w>", TAGDATA_TEXT, 1, 2, "", 0);
    // A conditional block stays only if a tag in it yields text; a nested block that falls away
    // doesn't take the outer one along. Lines holding nothing but a marker vanish with their line
    // break. An unknown tag or an unopened end marker remains as text. Inserted values are scanned
    // again, so a value containing its own tag expands eight times, after which the tag is left
    // standing and the scan goes on to the next one.
    const struct {
        const wchar_t *text, *value, *expected;
    } cases[] = {
        {L"A <tagifexist>B <v><tagendifexist> C", L"", L"A  C"},
        {L"A <tagifexist>B <v><tagendifexist> C", L"1", L"A B 1 C"},
        {L"A\n<tagifexist>\n<v>\n<tagendifexist>\n<w>\n\n", L"1", L"A\n1\nw"},
        {L"A\n<tagifexist>\n<v>\n<tagendifexist>\n<w>", L"", L"A\nw"},
        {L"<tagifexist>a<tagifexist><v><tagendifexist><w><tagendifexist>", L"", L"aw"},
        {L"<tagendifexist><x> 1 < <v>", L"\U0001F600<w>", L"<tagendifexist><x> 1 < \U0001F600w"},
        {L"<v> <w>", L"+<v>", L"++++++++<v> w"},
    };
    CCustomRichEditCtrl edit;
    const auto produce = [&](const wchar_t* text, const wchar_t* value) {
        SetTxtToRichEdit(edit, RICHTEXT_PLAIN, text);
        tags.StartRTFScan();
        // Each scan step reports one tag, which has to be replaced before the next step.
        for (CTagInfo info; tags.RTFScan(edit, info);) tags.SetRTFTag(edit, info.GetTagID() == 1 ? value : L"w");
        return TextOf(edit);
    };
    for (const auto& c : cases) EXPECT_EQ(produce(c.text, c.value), c.expected);
    // Six copies per level would grow to 6^8, about 1.7 million tags, so the depth limit alone
    // isn't enough; the total has to be bounded as well.
    EXPECT_LT(produce(L"<v>", L"<v><v><v><v><v><v>").GetLength(), 20000);
}

TEST(RichEdit, PicksATagFromTheMenu) {
    CTags tags;
    tags.InsertTag(L"<v>", TAGDATA_TEXT, 1, 1, "R && D&A", 0);
    for (const Qt::Key last : {Qt::Key_Return, Qt::Key_Escape}) {
        // The menu runs its own event loop, in which this timer fires once the popup is open.
        QTimer::singleShot(0, [&] {
            // Qt takes a single ampersand for a shortcut mark, so it is doubled, while a pair that
            // is already doubled stays as it is.
            EXPECT_EQ(QApplication::activePopupWidget()->actions().last()->text(), "R && D&&A");
            for (const Qt::Key key : {Qt::Key_Down, last}) {
                QKeyEvent press(QEvent::KeyPress, key, {});
                QApplication::sendEvent(QApplication::activePopupWidget(), &press);
            }
        });
        bool cancelled = false;
        EXPECT_EQ(DoPopupMenu(tags, {300, 300}, 0, nullptr, nullptr, &cancelled),
                  last == Qt::Key_Return ? L"<v>" : L"");
        EXPECT_EQ(cancelled, last == Qt::Key_Escape);
    }
}

TEST(RichEditFormatBar, FormatsTheSelection) {
    QWidget window;
    CCustomRichEditCtrl edit;
    CRichEditFormatBar bar(edit);
    QVBoxLayout layout(&window);
    layout.addWidget(&bar);
    layout.addWidget(&edit);
    window.resize(640, 200);
    Show(window);
    SetRtfTxtToRichEdit(edit, kSample);
    edit.selectAll();
    SaveScreenshot(window, "format-bar");
    // The sample mixes formats, so each button starts half checked; the first press applies its
    // format to all, the second removes it. Alignment has no off state, so choosing left is what
    // releases right.
    for (const FormatBarCommand button : {FORMAT_BOLD, FORMAT_BULLETS, FORMAT_ALIGN_RIGHT}) {
        EXPECT_EQ(bar.GetButtonState(button), Qt::PartiallyChecked);
        bar.DoToolbarCmd(button);
        EXPECT_EQ(bar.GetButtonState(button), Qt::Checked);
        bar.DoToolbarCmd(button == FORMAT_ALIGN_RIGHT ? FORMAT_ALIGN_LEFT : button);
        EXPECT_EQ(bar.GetButtonState(button), Qt::Unchecked);
    }

    auto* const size = FindControl<QComboBox>(&bar, FORMAT_FONT_SIZE);
    EXPECT_EQ(size->currentText(), "");
    // Sizes are held between 4 and 144, and text that is no number gives 8.
    for (const auto& [typed, points] : {std::pair{"200", 144}, {"2", 4}, {"big", 8}, {"13", 13}}) {
        // Return hands the focus back to the text, so each round has to take it again.
        size->setFocus();
        size->lineEdit()->selectAll();
        TypeText(typed);
        PressKey(Qt::Key_Return);
        EXPECT_EQ(edit.fontPointSize(), points);
        EXPECT_EQ(size->currentText(), QString::number(points));
        EXPECT_TRUE(edit.hasFocus());
    }

    auto* const name = FindControl<CCustomFontCombo>(&bar, FORMAT_FONT_NAME);
    QFont font;
    // A full name matches whatever its case, but its first two letters select nothing.
    name->SetSelFont(name->itemText(0).toUpper().toStdWString());
    EXPECT_EQ(name->GetSelFont(font), 0);
    name->SetSelFont(name->itemText(0).left(2).toStdWString());
    EXPECT_EQ(name->GetSelFont(font), -1);

    edit.setEnabled(false);
    EXPECT_FALSE(size->isEnabled());
    // The text is still aligned left, yet a disabled control shows no button as checked.
    EXPECT_EQ(bar.GetButtonState(FORMAT_ALIGN_LEFT), Qt::Unchecked);
}

TEST(TipOfTheDay, GoesOnWhereItWasClosed) {
    QApplication::clipboard()->setText("mine");
    QStringList seen;
    CModalAnswers answers;
    const auto read = [&](QWidget& dialog) {
        seen << FindControl<QTextEdit>(&dialog, CCustomTipDlg::kTipView)->toPlainText();
    };
    answers.Then([&](QWidget& dialog) {
        read(dialog);
        Click(FindControl(&dialog, CCustomTipDlg::kNextTip));
        read(dialog);
        Click(FindControl(&dialog, CCustomTipDlg::kDontShow));
        PressKey(Qt::Key_Return);
    });
    // The first call uses up the queued answer, which ticks the box; the second must therefore
    // open nothing.
    ShowTipAtStartup(7);
    ShowTipAtStartup(7);
    for (int run = 0; run < 2; ++run) {
        answers.Then([&](QWidget& dialog) {
            read(dialog);
            Click(FindControl(&dialog, CCustomTipDlg::kNextTip));
            read(dialog);
            PressKey(Qt::Key_Escape);
        });
        ShowTipOfTheDay(7);
    }
    // Return at "Two." makes "Three." the next start, and the tips wrap around after it. Escape
    // doesn't move the start, so the second run begins with "Three." again.
    EXPECT_EQ(seen.join(' ').toStdString(), "One bold tip. Two. Three. One bold tip. Three. One bold tip.");
    EXPECT_EQ(QApplication::clipboard()->text(), "mine");
    CheckDialog("tip", [] { return std::make_unique<CCustomTipDlg>(7, nullptr); });
}

}
