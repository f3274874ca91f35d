/*
 * Holds the one table of file formats, by class code, and for each extension the list of classes
 * in the order in which they are tried. The table starts with the built-in formats; readers,
 * writers and plug-ins register over them and may withdraw again. A class in an extension's list
 * must also have its record in `m_types`, because lookups go from the list to the record without a
 * check. The free functions reach the table through `CLockedRegistry` and hand out copies or plain
 * values, so that nothing points into it once the lock is gone.
 */
#include "zortools/foundation/filetypes/RegisteredFile.h"

#include "platform/core/Lookup.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/StringTools.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <span>
#include <vector>

namespace {

/// Formats known by name and kind. Who reads or writes one of them registers it again with those abilities.
struct KnownFormat {
    const wchar_t* description;
    const wchar_t* extensions;
    unsigned classCode;
    unsigned properties;
};
// The order matters where formats share an extension: ".wmv" starts out with "MPG4" before "WMV ".
constexpr KnownFormat kKnownFormats[] = {
    {L"Bmp files", L".bmp|.dib", "BMP "_4cc, FILE_IMAGE | FILE_MAIN_FORMAT},
    {L"Rla files", L".rla|.rpf", "RLA "_4cc, FILE_IMAGE},
    {L"Icon files", L".ico", "ICON"_4cc, FILE_IMAGE},
    {L"Z-Buffer files", L".zor", "ZFIL"_4cc, FILE_IMAGE},
    {L"Zpic softimage files", L".zpic", "ZPIC"_4cc, FILE_IMAGE},
    {L"Pic softimage files", L".pic", "PIC "_4cc, FILE_IMAGE},
    {L"Iff files", L".iff", "IFF "_4cc, FILE_IMAGE | FILE_MAIN_FORMAT},
    {L"Cursor files", L".cur|.ani", "CURS"_4cc, FILE_IMAGE},
    {L"HDR files", L".hdr", "HDR "_4cc, FILE_IMAGE},
    {L"3ds Max files (Dynamic Data Format Exchange)", L".max", "3MAX"_4cc, FILE_3D | FILE_MAIN_FORMAT},
    {L"XSI Softimage files", L".xsi", "XSI "_4cc, FILE_3D | FILE_MAIN_FORMAT},
    {L"Maya files (Dynamic Data Format Exchange)", L".mb|.ma", "MAYA"_4cc, FILE_3D | FILE_MAIN_FORMAT},
    {L"JT files", L".jt", "JTKF"_4cc, FILE_3D | FILE_MAIN_FORMAT},
    {L"Windows audio files", L".wav", "AIWV"_4cc, FILE_AUDIO | FILE_MAIN_FORMAT},
    {L"Windows Media audio files", L".wma", "AIWM"_4cc, FILE_AUDIO | FILE_MAIN_FORMAT},
    {L"MPEG Audio files", L".mp3|.mp2|.mpa", "AIMG"_4cc, FILE_AUDIO | FILE_MAIN_FORMAT},
    {L"Macintosh audio files", L".aif|.aifc|.aiff", "AIMC"_4cc, FILE_AUDIO | FILE_MAIN_FORMAT},
    {L"Unix audio files", L".au", "AIUX"_4cc, FILE_AUDIO | FILE_MAIN_FORMAT},
    {L"Midi files", L".mid|.rmi|.midi", "MIDI"_4cc, FILE_AUDIO | FILE_MAIN_FORMAT},
    {L"Flash files", L".swf", "FLAS"_4cc, FILE_WEB | FILE_ANIMATION | FILE_IMAGE | FILE_MAIN_FORMAT},
    {L"Html files", L".htm|.html|.htx|.asp|.alx|.stm|.shtml|.aspx", "IHTM"_4cc,
     FILE_WEB | FILE_IMAGE | FILE_MAIN_FORMAT},
    {L"Avi files", L".avi", "AVI "_4cc, FILE_VIDEO | FILE_MAIN_FORMAT},
    {L"MPG4 files", L".mpeg|.mpg|.mp4|.m2v|.m4v|.wmv", "MPG4"_4cc, FILE_VIDEO},
    {L"Windows Media Video files", L".wmv", "WMV "_4cc, FILE_VIDEO},
    {L"QuickTime files", L".mov", "MOV "_4cc, FILE_VIDEO},
    {L"Flash video files", L".flv", "MOV "_4cc, FILE_VIDEO},
    {L"Zip files", L".zip", "ZIP "_4cc, FILE_ARCHIVE | FILE_READABLE | FILE_WRITABLE},
};

CString MainExtension(const CFileExt& type) {
    int at = 0;
    return type.m_extensions.Tokenize(L"|", at);
}

class CRegisteredFile {
public:
    CRegisteredFile() { Reset(); }

    // Goes back to the built-in formats, not to an empty table; what plug-ins registered is lost.
    void Reset() {
        m_types.clear();
        m_classes.clear();
        AddKnownFormats();
    }

    bool Register(CFileExt type);
    void Unregister(unsigned classCode, unsigned abilities);
    void UnregisterPlugin(IoPluginEntry entry);

    const CFileExt* Find(unsigned classCode) const { return FindValue(m_types, classCode); }
    /// The classes of an extension, in the order in which they are tried.
    std::span<const unsigned> Classes(CString extension) const {
        // The parameter is a copy because `MakeLower` changes it. The span returned points into
        // the map, so it holds only under the lock and until the lists change.
        const std::vector<unsigned>* const found = FindValue(m_classes, extension.MakeLower());
        return found ? *found : std::span<const unsigned>();
    }
    const CFileExt* FindFirst(const CString& extension) const {
        // A list can exist and yet be empty, once its last class has been unregistered.
        const auto classes = Classes(extension);
        return classes.empty() ? nullptr : Find(classes.front());
    }
    const std::map<unsigned, CFileExt>& Types() const { return m_types; }

private:
    /// Those that are missing; of two with one class, the later one counts.
    void AddKnownFormats() {
        // The check uses a copy taken before the loop, so that both entries with class "MOV " get
        // registered. Against the growing map the second would be skipped, and ".flv" would lead
        // nowhere.
        const std::map<unsigned, CFileExt> present = m_types;
        for (const KnownFormat& format : kKnownFormats) {
            if (present.contains(format.classCode)) continue;
            CFileExt type{format.description, format.extensions, format.classCode, format.properties};
            if (type.IsReadable()) type.m_loader = FILE_BY_LIBRARY;
            if (type.IsWritable()) type.m_saver = FILE_BY_LIBRARY;
            Register(std::move(type));
        }
    }

    /// A format that nothing here can read or write never stands before one that works.
    void PutWorkingFirst(std::vector<unsigned>& classes) {
        // The partition is stable, so within the working formats, and within the rest, the earlier
        // order of trial stays.
        std::stable_partition(classes.begin(), classes.end(),
                              [this](unsigned c) { return m_types[c].IsReadable() || m_types[c].IsWritable(); });
    }

    std::map<unsigned, CFileExt> m_types;
    std::map<CString, std::vector<unsigned>> m_classes; // by extension in lower case
};

// Brings the record into a standard form, merges it with an older one of the same class and enters
// the class under each of its extensions. True when the class was new.
bool CRegisteredFile::Register(CFileExt type) {
    CStringArray extensions = Split(type.m_extensions.MakeLower(), L"|");
    const auto main = std::ranges::find_if(extensions, [](const CString& e) { return e == L".tga" || e == L".jpg"; });
    // Moves ".tga" or ".jpg" to the front and keeps the order of the others: ".jpe|.jpeg|.jpg"
    // becomes ".jpg|.jpe|.jpeg". The first one serves as the main extension everywhere else.
    if (main != extensions.end()) std::rotate(extensions.begin(), main, main + 1);
    type.m_extensions.Empty();
    for (const CString& extension : extensions)
        type.m_extensions += (type.m_extensions.IsEmpty() ? L"" : L"|") + extension;

    CString prefix = MainExtension(type);
    prefix.Remove(L'.');
    prefix = prefix.MakeUpper() + L" - ";
    // "Bmp files" becomes "BMP - Bmp files". A description that already starts this way stays as
    // it is, so registering a copy of a stored record does not double the prefix.
    if (type.m_description.Find(prefix) != 0) type.m_description = prefix + type.m_description;

    const CFileExt* old = Find(type.m_class);
    // Whoever registers only a writer must not lose the reader known before, and the other way
    // round below. The old properties come along as a whole, `FILE_PREFERRED` included.
    if (old && type.m_loader == FILE_BY_NOBODY && old->m_loader != FILE_BY_NOBODY) {
        type.m_loader = old->m_loader;
        type.m_properties |= old->m_properties;
    }
    if (old && type.m_saver == FILE_BY_NOBODY && old->m_saver != FILE_BY_NOBODY) {
        type.m_saver = old->m_saver;
        type.m_properties |= old->m_properties;
    }

    // Both values are taken out here because the record is moved away next. It has to be stored
    // before the loop, as `PutWorkingFirst` looks each class up in `m_types`.
    const unsigned classCode = type.m_class;
    const bool preferred = type.m_properties & FILE_PREFERRED;
    m_types[classCode] = std::move(type);
    for (const CString& extension : extensions) {
        std::vector<unsigned>& classes = m_classes[extension];
        // A class that is listed already is not entered twice, and `FILE_PREFERRED` has no effect
        // on its place then.
        if (std::ranges::find(classes, classCode) == classes.end())
            classes.insert(preferred ? classes.begin() : classes.end(), classCode);
        // If "WMV " becomes readable while "MPG4" can do nothing, the list of ".wmv" turns from
        // "MPG4", "WMV " into "WMV ", "MPG4".
        PutWorkingFirst(classes);
    }
    return !old;
}

// The class must be registered, since `m_types[classCode]` would otherwise add an empty record.
// Taking away one ability keeps the format, perhaps further back in its lists; only both in one
// call remove it.
void CRegisteredFile::Unregister(unsigned classCode, unsigned abilities) {
    CFileExt& type = m_types[classCode];
    if (abilities & FILE_READABLE) {
        type.m_loader = FILE_BY_NOBODY;
        type.m_properties &= ~(FILE_READABLE | FILE_READABLE_HIDDEN);
    }
    if (abilities & FILE_WRITABLE) {
        type.m_saver = FILE_BY_NOBODY;
        type.m_properties &= ~(FILE_WRITABLE | FILE_WRITABLE_HIDDEN);
    }
    // 3 is `FILE_READABLE | FILE_WRITABLE`.
    const bool remove = (abilities & 3) == 3;
    for (auto& [extension, classes] : m_classes) {
        if (remove) std::erase(classes, classCode);
        PutWorkingFirst(classes);
    }
    if (remove) m_types.erase(classCode);
}

// Expects a real entry: null would match each record that no plug-in has filled in. The classes
// are collected first because `Unregister` may erase from the map that is being walked.
void CRegisteredFile::UnregisterPlugin(IoPluginEntry entry) {
    std::vector<unsigned> classes;
    for (const auto& [classCode, type] : m_types)
        if (type.m_entry == entry) classes.push_back(classCode);
    for (const unsigned classCode : classes) {
        CFileExt& type = m_types[classCode];
        type.m_entry = nullptr;
        // What the library itself does stays. With a library loader and a plug-in saver only
        // `FILE_WRITABLE` is passed and the format remains; with neither from the library both
        // bits are passed and it goes.
        Unregister(classCode, (type.m_loader == FILE_BY_LIBRARY ? 0u : FILE_READABLE) |
                                  (type.m_saver == FILE_BY_LIBRARY ? 0u : FILE_WRITABLE));
    }
    // A built-in format that the plug-in had taken over may have been removed with it, so the
    // missing ones are entered again.
    if (!classes.empty()) AddKnownFormats();
}

/// The one registry, locked for as long as this lives.
class CLockedRegistry {
public:
    CRegisteredFile* operator->() const { return &Registry(); }

private:
    // Built on first use, so a registration made while another file's statics are being
    // initialised finds it ready.
    static CRegisteredFile& Registry() {
        static CRegisteredFile registry;
        return registry;
    }
    static std::mutex& Mutex() {
        static std::mutex mutex;
        return mutex;
    }
    // The mutex is not recursive: code that holds a `CLockedRegistry` must work through it and not
    // call the free functions below, which would lock again. As a temporary it keeps the lock to
    // the end of the full expression.
    std::unique_lock<std::mutex> m_lock{Mutex()};
};

/// A field of the format tried first for a file.
unsigned GetFirst(const CString& name, unsigned CFileExt::*field, unsigned fallback) {
    const CLockedRegistry registry;
    const CFileExt* type = registry->FindFirst(fileGetExtension(name));
    return type ? type->*field : fallback;
}

// A filter without kind bits lets everything pass; otherwise one common kind is enough, so Flash,
// which is web, animation and image, passes for `FILE_IMAGE` alone.
bool SharesKind(unsigned properties, unsigned filter) {
    return !(filter & FILE_KIND_MASK) || (properties & filter & FILE_KIND_MASK);
}

void AppendExtensions(const CFileExt& type, CStringArray& out, bool star, bool mainOnly) {
    for (const CString& extension : Split(type.m_extensions, L"|")) {
        out.Add(star ? L"*" + extension : extension);
        if (mainOnly) break;
    }
}

}

bool fileRegisterFile(CFileExt type) {
    if ((type.m_properties & FILE_3D) && (type.m_properties & FILE_WRITABLE)) type.m_properties |= FILE_SAVE_OPTIONS;
    return CLockedRegistry()->Register(std::move(type));
}

// Affects only the format tried first for the extension; others that share it stay and may move
// up.
void fileUnregisterFile(const CString& name, unsigned abilities) {
    const CLockedRegistry registry;
    if (const CFileExt* type = registry->FindFirst(fileGetExtension(name)))
        registry->Unregister(type->m_class, abilities);
}

void fileUnregisterPlugin(IoPluginEntry entry) { CLockedRegistry()->UnregisterPlugin(entry); }

void fileReleaseRegisteredFiles() { CLockedRegistry()->Reset(); }

bool fileGetFileExt(const CString& extension, CFileExt& out, unsigned index) {
    const CLockedRegistry registry;
    const auto classes = registry->Classes(extension);
    // Past the end `out` is emptied, whereas `fileGetExtensionInfo` leaves it untouched when it
    // finds nothing.
    out = index < classes.size() ? *registry->Find(classes[index]) : CFileExt();
    return index < classes.size();
}

// Counts formats that cannot be read or written too: with the built-in table alone ".wmv" gives 2.
unsigned fileGetParserCount(const CString& extension) {
    return static_cast<unsigned>(CLockedRegistry()->Classes(extension).size());
}

bool fileGetExtensionInfo(unsigned classCode, CFileExt& out) {
    const CLockedRegistry registry;
    const CFileExt* type = registry->Find(classCode);
    if (type) out = *type;
    return type;
}

unsigned fileGetClass(const CString& name) { return GetFirst(name, &CFileExt::m_class, 0); }
unsigned fileGetLoader(const CString& name) { return GetFirst(name, &CFileExt::m_loader, FILE_BY_NOBODY); }
unsigned fileGetSaver(const CString& name) { return GetFirst(name, &CFileExt::m_saver, FILE_BY_NOBODY); }
unsigned fileGetProperties(const CString& name) { return GetFirst(name, &CFileExt::m_properties, 0); }
unsigned fileGetKindOf(const CString& name) { return fileGetProperties(name) & FILE_KIND_MASK; }

unsigned fileGetProperties(unsigned classCode) {
    const CLockedRegistry registry;
    const CFileExt* type = registry->Find(classCode);
    return type ? type->m_properties : 0;
}
unsigned fileGetKindOf(unsigned classCode) { return fileGetProperties(classCode) & FILE_KIND_MASK; }

CString fileGetMainExtension(unsigned classCode) {
    const CLockedRegistry registry;
    const CFileExt* type = registry->Find(classCode);
    return type ? MainExtension(*type) : CString();
}
CString fileGetMainExtension(const CString& name) {
    // The two calls lock one after the other, never nested. A name whose extension is not
    // registered comes back unchanged.
    const unsigned classCode = fileGetClass(name);
    return classCode ? fileGetMainExtension(classCode) : name;
}

// Returns the first class, in order of trial, that has all the required bits. They are compared
// literally, so `FILE_READABLE` does not find a format that has only `FILE_READABLE_HIDDEN`.
unsigned fileFindParser(const CString& name, unsigned required) {
    const CLockedRegistry registry;
    for (const unsigned classCode : registry->Classes(fileGetExtension(name)))
        if ((registry->Find(classCode)->m_properties & required) == required) return classCode;
    return 0;
}

int fileGetExtensionArray(unsigned classCode, CStringArray& out, bool star) {
    const CLockedRegistry registry;
    out.RemoveAll();
    if (const CFileExt* type = registry->Find(classCode)) AppendExtensions(*type, out, star, false);
    return out.GetSize();
}

// Adds to what `out` already holds and returns the total. An extension shared by several matching
// formats appears once for each, as ".wmv" does for `FILE_VIDEO`.
int fileGetExtensionArrayByProperty(unsigned properties, CStringArray& out, bool star, bool mainOnly) {
    // Kinds are alternatives, while the other bits must all be there: `FILE_IMAGE | FILE_3D |
    // FILE_MAIN_FORMAT` finds the common formats of either kind.
    const unsigned required = properties & ~FILE_KIND_MASK;
    const CLockedRegistry registry;
    for (const auto& [classCode, type] : registry->Types())
        if (SharesKind(type.m_properties, properties) && (type.m_properties & required) == required)
            AppendExtensions(type, out, star, mainOnly);
    return out.GetSize();
}

CArray<CFileExt> fileGetRegisteredFiles(unsigned filter) {
    CArray<CFileExt> types;
    const CLockedRegistry registry;
    for (const auto& [classCode, type] : registry->Types()) {
        if (!SharesKind(type.m_properties, filter)) continue;
        // Unlike the search by property above, this lets hidden formats through as well. Filter
        // bits other than kind, readable and writable have no effect.
        if ((filter & FILE_READABLE) && !type.IsReadable()) continue;
        if ((filter & FILE_WRITABLE) && !type.IsWritable()) continue;
        types.Add(type);
    }
    // The map yields the formats by class code. Descriptions start with the main extension, so
    // users see them sorted by it, and equal ones keep the order of their codes.
    std::ranges::stable_sort(
        types, [](const CFileExt& a, const CFileExt& b) { return a.m_description.CompareNoCase(b.m_description) < 0; });
    return types;
}
