#pragma once

#include "platform/core/Text.h"

#include <gio/gio.h>

#include <memory>

// GIO's objects and texts, owned. Only source files include this.

struct GioRelease {
    void operator()(char* text) const { g_free(text); }
    void operator()(GKeyFile* file) const { g_key_file_unref(file); }
    void operator()(char** texts) const { g_strfreev(texts); }
    void operator()(void* object) const { g_object_unref(object); }
};
template <class T> using GioPtr = std::unique_ptr<T, GioRelease>;

inline GioPtr<GFile> ToGFile(const CString& path) { return GioPtr<GFile>(g_file_new_for_path(ToUtf8(path).c_str())); }

/// Frees the text; null is an empty one.
inline std::string TakeText(char* text) { return text ? GioPtr<char>(text).get() : ""; }

/// Before a type or its programs are looked up. GIO drops the tables that it has read by then, without freeing them,
/// when it first lists their folders.
inline void PrepareContentTypes() { g_content_type_get_mime_dirs(); }

/// By the name alone; "inode/directory" for a folder.
inline std::string GuessContentType(const CString& path, bool isFolder) {
    PrepareContentTypes();
    return isFolder ? "inode/directory" : TakeText(g_content_type_guess(ToUtf8(path).c_str(), nullptr, 0, nullptr));
}
