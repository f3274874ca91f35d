#pragma once

#include <filesystem>

/// The top of the project's sources.
std::filesystem::path SourceFolder();
