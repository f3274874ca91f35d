/*
 * Checks which answer each button type yields by default, how a prompt is answered by a hook or on
 * stderr, and how texts are found by number and language. The hook and the language outlast the
 * call that sets them, so each test keeps the former one and puts it back at its end.
 */
#include "platform/core/Prompt.h"
#include "platform/core/TextTable.h"

#include <gtest/gtest.h>

TEST(Prompt, DefaultAnswerFollowsTheDefaultButton) {
    const struct {
        unsigned type;
        int first, second, third;
    } cases[] = {
        {MB_OK, IDOK, IDOK, IDOK},
        {MB_OKCANCEL, IDOK, IDCANCEL, IDOK},
        {MB_ABORTRETRYIGNORE, IDABORT, IDRETRY, IDIGNORE},
        {MB_YESNOCANCEL, IDYES, IDNO, IDCANCEL},
        {MB_YESNO, IDYES, IDNO, IDYES},
        {MB_RETRYCANCEL, IDRETRY, IDCANCEL, IDRETRY},
        {6, IDOK, IDOK, IDOK},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(GetDefaultAnswer(c.type | MB_ICONWARNING), c.first) << c.type;
        EXPECT_EQ(GetDefaultAnswer(c.type | MB_DEFBUTTON2), c.second) << c.type;
        // With only two buttons there is no third to choose, so the first counts: MB_YESNO gives
        // IDYES.
        EXPECT_EQ(GetDefaultAnswer(c.type | MB_DEFBUTTON3), c.third) << c.type;
    }
}

TEST(Prompt, AsksThroughTheHookInPlace) {
    CString asked;
    const PromptHook former = SetPromptHook([&](const Prompt& prompt) {
        asked = prompt.text;
        return IDNO;
    });
    EXPECT_EQ(ShowPrompt({{}, L"Replace?", MB_YESNO}), IDNO);
    EXPECT_EQ(asked, L"Replace?");
    // Without the test's hook the prompt goes to stderr, and MB_YESNO with no default flag is
    // answered IDYES.
    SetPromptHook(former);
    testing::internal::CaptureStderr();
    EXPECT_EQ(ShowPrompt({L"Program", L"Été?", MB_YESNO}), IDYES);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Program: Été?\n");
}

TEST(TextTable, FallsBackToEnglish) {
    constexpr TextEntry texts[] = {{900001, L"Yes", L"Oui"}, {900003, L"Only English"}};
    const TextLanguage former = GetTextLanguage();
    {
        // Its texts can be found only during its lifetime, which the inner scope ends before the
        // last lookup.
        const CTextTable table(texts);
        SetTextLanguage(TextLanguage::French);
        EXPECT_STREQ(FindText(900001), L"Oui");
        EXPECT_STREQ(FindText(900003), L"Only English");
        EXPECT_EQ(FindText(900002), nullptr);
        SetTextLanguage(TextLanguage::English);
        EXPECT_STREQ(FindText(900001), L"Yes");
    }
    EXPECT_EQ(FindText(900001), nullptr) << "the texts went with their library";
    SetTextLanguage(former);
}
