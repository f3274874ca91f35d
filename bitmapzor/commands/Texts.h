#pragma once

/// The texts of the commands' framework: groups, categories and the help on keys.
namespace CommandText {

enum : unsigned {
    kFile = 7161,
    kView = 7184,
    kApplyQuestion = 7191,
    kBackspaceKey = 7228,
    kPreviousStep = 7229,
    kImageCommands = 7231,
    kEscapeKey = 7233,
    kCancel = 7234,
    kColors = 7240,
    kFilters = 7253,
    kGeometry = 7257,
    kModes = 7332,
    kModify = 7333,
    kNoise = 7336,
    kOtherCategory = 7342,
    kOtherGroup = 7343,
    kOptionsKey = 7344,
    kOptions = 7346,
    kNoParameters = 7366, ///< in the image library's table
    kBlur = 7367,
    kEffects = 7368,
    kReturnKey = 7378,
    kValidate = 7379,
    kDocument = 7999,
};

}
