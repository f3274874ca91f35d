/*
 * Ties a parser's private data to a scene and releases it through that parser's class when the
 * holder is destroyed.
 */
#include "3dzor/scene/io/ParserSceneInfo.h"

#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/tree/Scene.h"
#include "zortools/foundation/files/FilePath.h"

CParserSceneInfo::~CParserSceneInfo() {
    if (m_data) C3DIo::ReleaseParser(m_loading, m_parserClass, m_data);
}

void C3DScene::SetParserData(bool loading, unsigned parserClass, void* data) {
    if (data) m_parserData = CRef(new CParserSceneInfo(loading, parserClass, data));
}

void* C3DScene::GetParserData(unsigned& parserClass, bool detach) {
    parserClass = m_parserData ? m_parserData->m_parserClass : 0;
    void* data = m_parserData ? m_parserData->m_data : nullptr;
    if (detach && m_parserData) {
        // Whoever detaches the data owns it now; without the null the destructor would release it
        // too.
        m_parserData->m_data = nullptr;
        m_parserData->m_parserClass = 0;
        m_parserData = {};
    }
    return data;
}

void C3DScene::NoteFile(const CFileStamp& file) {
    // The stamp is renewed in place, so others that share it see the change.
    if (m_file && fileIsSameFile(file.GetPath(), m_file->GetPath()))
        *m_file = file;
    else
        m_file = std::make_shared<CFileStamp>(file);
}
