/*
 * Supplies what a parser does when its format overrides nothing: options are accepted as they
 * stand and a save is refused with IO_UNKNOWN_TYPE. Both forms of Fail set the result in the IO
 * manager and return null.
 */
#include "3dzor/scene/io/3DParser.h"

#include "3dzor/scene/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {
C3DParser::SaveOptionsHook g_saveOptionsDialog = nullptr;
}

void C3DParser::SetSaveOptionsDialog(SaveOptionsHook hook) { g_saveOptionsDialog = hook; }

CString C3DParser::GetLoadParametersInfo(CSceneImportOptions&) {
    return LoadStringW(TEXT_NO_PARAMETERS, L"No parameters\n");
}

bool C3DParser::SaveOptionsDialog(CSceneExportOptions& options) {
    return !g_saveOptionsDialog || g_saveOptionsDialog(*this, options);
}

CString C3DParser::GetSaveParametersInfo(CSceneExportOptions& options) {
    // Forced flags don't make a choice custom: with default 1 and forced 4, flags of 5 still count
    // as default.
    return options.m_flags == (options.m_defaultFlags | options.m_forcedFlags)
               ? LoadStringW(TEXT_DEFAULT_PARAMETERS, L"using default parameters\n")
               : LoadStringW(TEXT_CUSTOM_PARAMETERS, L"using custom parameters\n");
}

bool C3DParser::Save(const CString&, C3DScene*, CSceneExportOptions&) {
    GetIoMgr().SetIoError(IO_UNKNOWN_TYPE, nullptr, IoLogInfo::error);
    return false;
}

bool C3DParser::Update(const CString& fileName, C3DScene* scene, void*, CSceneExportOptions& options) {
    // The qualified call isn't virtual, so this ends in the refusal above even when a derived
    // class overrides Save.
    return C3DParser::Save(fileName, scene, options);
}

C3DScene* C3DParser::Fail(IO_FILE_RESULT code, CIoOptions& options, const CString& reason) {
    GetIoMgr().SetIoError(code, &options);
    if (!reason.IsEmpty()) options.AddLogInfo(IoLogInfo::error, reason);
    return nullptr;
}

C3DScene* C3DParser::Fail(const CString& text, CIoOptions& options) {
    GetIoMgr().SetIoError(text, &options);
    return nullptr;
}
