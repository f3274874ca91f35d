#pragma once

#include "platform/blocks/BlockReader.h"

#include <memory>

/// The tokens of a .x file of any form. A packed file is unpacked into `unpacked`, which must outlive the result as the
/// file must. Throws `CBlockError`.
std::unique_ptr<CBlockScanner> OpenXFile(std::string_view file, std::string& unpacked);
