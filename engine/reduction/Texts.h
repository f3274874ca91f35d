#pragma once

enum : unsigned {
    TEXT_CANNOT_BE_READ = 3194,
};
