/*
 * Checks the mark, picks the binary or the text reader by the characters behind it, and lets
 * either feed one CSceneMaker. Materials are assigned to faces last, because a material's chunk
 * may follow its object.
 */
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/ParserFile.h"
#include "formats/formatpack/truespace/TruespaceIo.h"
#include "formats/formatpack/truespace/TruespaceSceneMaker.h"

using namespace truespace;

C3DScene* CTruespaceIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    const std::string_view text = file.GetText();
    if (text.size() < kHeaderSize || !text.starts_with(kMark)) return Fail(IO_BAD_FORMAT, options);
    CRef<C3DScene> scene(C3DScene::Create());
    CSceneMaker maker(*scene, file);
    const std::string_view form = text.substr(kMark.size(), 3);
    // At least 32 characters of text leave 17 behind the mark, so form[0] exists.
    const bool isComplete = form == "BLH"    ? ReadBinaryChunks(text, maker, options)
                            : form[0] == 'A' ? ReadTextChunks(text, maker)
                                             : false;
    ThrowIfCancelled();
    if (!isComplete) return Fail(IO_BAD_FORMAT, options);
    maker.AssignMaterials();
    return scene.Detach();
}
