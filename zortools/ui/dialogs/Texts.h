/*
 * Gives the numbers by which dialogs name their texts; the wording for each, in English and
 * French, is a row of the table in Texts.cpp, so a new id needs a row there too.
 */
#pragma once

/// The texts of the ready-made dialogs and of their controls.
enum DialogText : unsigned {
    // Values are written out, so adding or removing one leaves the others unchanged.
    kAllFilesText = 5143,
    kAllKindsText = 5145,
    kInvalidParametersText = 5222,
    kAlwaysNoText = 5267,
    kAlwaysChoiceText = 5268,
    kAlwaysYesText = 5269,
    kElapsedText = 5276,

    kAddChoiceText = 44005,
    kCopyText = 44006,
    kCutText = 44007,
    kDeleteChoiceText = 44008,
    kPasteText = 44009,
    kRemoveDefaultText = 44010,
    kSetDefaultText = 44011,

    kCommonExtensionsText = 50860,
    kFormatFilesText = 50861,
    kLogTitleText = 50940,
    kDoNotShowText = 50970,
    kAdjustLaterText = 50971,
    kDialogOkText = 50972,
    kDialogCancelText = 50973,
    kPrintingTitleText = 50980,
    kPrintingText = 50981,
    kSearchingText = 51000,
    kSelectFilesText = 51010,
    kSeveralFilesText = 51011,
    kSelectAllText = 51012,
    kUnselectAllText = 51013,
    kSelectOkText = 51014,
};
