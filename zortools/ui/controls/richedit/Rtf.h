#pragma once

#include <string>
#include <string_view>

class QTextDocument;

// Rich Text Format, as far as our edits show it: font, size, bold, italic, underline, strike-out, colour, alignment,
// indents and bullets. Pictures and the like are passed over.

constexpr int kTwipsPerPixel = 15;
constexpr int kBulletIndent = 360; ///< twips

/// Replaces the document's content. Bytes that are no RTF are taken as plain text.
void ReadRtf(std::string_view rtf, QTextDocument& document);
/// In ASCII.
std::string WriteRtf(const QTextDocument& document);
