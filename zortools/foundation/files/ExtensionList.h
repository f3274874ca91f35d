#pragma once
#include "platform/core/Text.h"
#include "zortools/foundation/containers/HashTable.h"

/// Tidies what a user typed to choose files: words between blanks, "," or ";", in lower case and without doubles, one
/// space apart. "BMP, .jpg" becomes "*.bmp *.jpg" as extensions; as name patterns a word matches anywhere in the name
/// ("*word*"), unless it holds a "?" or stands in quotes. New words are added to `set` when one is given.
CString fileCleanExtensionList(const CString& list, bool asExtensions, CHashTable<CString>* set = nullptr);

/// Tidies the list in place and fills `set` with its words; returns their number.
int fileGetHashFromExtensionList(CString& list, CHashTable<CString>& set, bool asExtensions);
/// Whether a name matches any pattern of such a set, in any letter case.
bool fileMatchWilcards(std::wstring_view name, const CHashTable<CString>& patterns);
