#pragma once

#include "platform/core/File.h"
#include "platform/maya/MayaGraph.h"

/// A scene and its file. Failures are thrown: `CFileException` for the disk, `CMayaError` for what the file holds.
class CMayaFile {
public:
    /// A statement of the text that was read.
    struct Statement {
        size_t end; ///< it begins where the one before ends, with the blanks and comments in front of it
        const CMayaNode* node = nullptr; ///< that it makes or works on
        std::string attribute{};         ///< that it sets
        const CMayaConnection* connection = nullptr;
    };

    /// Reads a text or a binary file, told apart by their content, with the files that it refers to. Once only.
    void Open(const CString& path);
    /// The same for the bytes of the file at `path`.
    void Read(std::string bytes, const std::string& path);
    /// Writes text. The statements of a file that was opened stay as they are, but for those that no longer hold.
    void Save(const CString& path) const;
    /// The same into an open file, which is called `name` in the text.
    void Write(CFile& file, const std::string& name) const;

    CMayaGraph graph;
    std::vector<CString> references; ///< the other files that were read

private:
    friend class CMayaLoader;

    std::string m_text;
    std::vector<Statement> m_statements;
    bool m_isBinary = false;
};

/// What the readers of both kinds of files do with the graph. Names are the file's own: those of a file that is
/// referred to get its prefix here.
class CMayaLoader {
public:
    CMayaLoader(CMayaFile& file, std::string path, std::string prefix = {}, const CMayaLoader* referrer = nullptr)
        : m_file(file), m_path(std::move(path)), m_prefix(std::move(prefix)), m_referrer(referrer) {}

    void Load(std::string_view bytes);

    CMayaGraph& GetGraph() const { return m_file.graph; }
    CMayaNode& CreateNode(const std::string& type, std::string_view name, std::string_view parent);
    CMayaPath Find(std::string_view name);
    void AddParent(std::string_view child, std::string_view parent, bool move);
    /// "node.plug" on both sides; null when one of the nodes is unknown.
    CMayaConnection* Connect(std::string_view source, std::string_view target, bool append);
    void Disconnect(std::string_view source, std::string_view target);
    /// Connections to "node.phl[3]" are meant for this plug of a file that is referred to.
    void SetPlaceHolder(std::string_view name, std::string plug);
    /// A plug as the graph names it, on the instance that the path leads to.
    std::string GetPlug(const CMayaPath& path, std::string_view written);
    void LoadReference(std::string storedPath, const std::string& prefix);
    void AddStatement(CMayaFile::Statement statement);
    /// What stands before this place counts.
    void NoteCutShort();

    double lengthUnit = 1, angleUnit = 1; ///< for the nodes to come

private:
    CMayaFile& m_file;
    std::string m_path, m_prefix;
    const CMayaLoader* m_referrer;
    CMayaNode::ByName<std::string> m_placeHolders;
};

void ReadMayaAscii(std::string_view text, CMayaLoader& loader);
void ReadMayaBinary(std::string_view bytes, CMayaLoader& loader);
