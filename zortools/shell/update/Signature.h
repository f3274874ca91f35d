#pragma once

#include "platform/core/Text.h"

#include <optional>

/// The comment that was signed together with a file; nothing unless the text of the minisign `signature` was made for
/// just these bytes, by the owner of `publicKey`.
std::optional<std::string> VerifySignature(const CString& path, const std::string& signature, const CString& publicKey);
