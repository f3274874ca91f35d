/*
 * Numbers the launcher's texts from 1100 upwards; both the table and its users go by these.
 */
#pragma once

#include "engine/window/common/Texts.h"

enum : unsigned {
    TEXT_NO_DISPLAY = 1100,
    TEXT_USAGE,
    TEXT_SLOGAN,
    TEXT_ONE_MODEL,
    TEXT_ONE_MODEL_HINT,
    TEXT_MANY_MODELS,
    TEXT_MANY_MODELS_HINT,
    TEXT_DROP_HINT,
    TEXT_READING,
    TEXT_NOT_READ_TITLE,
    TEXT_NOT_READ,
    TEXT_RESULT_SAVED,
};
