/*
 * Reads both versions of VRML through ReadScene, which opens and unpacks the file, lets a callback
 * build the scene and turns errors into result codes. Version 1.0 is parsed into a document and
 * converted from there; VRML97 goes through a world that loads the document first. Both callbacks
 * release the file before converting.
 */
#include "formats/formatpack/vrml/VrmlIo.h"

#include "formats/formatpack/vrml/building/Vrml1Converter.h"
#include "formats/formatpack/vrml/building/Vrml97Converter.h"
#include "formats/formatpack/vrml/syntax/Vrml1Parser.h"
#include "formats/formatpack/vrml/syntax/VrmlFile.h"

C3DScene* CVrmlBaseIo::ReadScene(const CString& fileName, VrmlVersion version, CSceneImportOptions& options,
                                 const std::function<void(std::unique_ptr<CVrmlFile>, CVrmlScene&)>& build) {
    std::unique_ptr<CVrmlFile> file;
    try {
        file = std::make_unique<CVrmlFile>(fileName, version);
    } catch (const CFileException&) {
        return Fail(IO_CANNOT_OPEN, options);
    }
    // Asked before unpacking too, so that there is an answer even if Unpack throws; the second
    // time covers a version that shows only in the unpacked text.
    m_hasRecognizedFile = file->HasVersion();
    CVrmlScene scene(options);
    try {
        file->Unpack();
        m_hasRecognizedFile = file->HasVersion();
        build(std::move(file), scene);
    } catch (const CVrmlError& error) {
        return Fail(IO_BAD_FORMAT, options, error.text);
    }
    ThrowIfCancelled();
    return scene.Detach();
}

C3DScene* CVrmlIo::Read(const CString& fileName, CSceneImportOptions& options) {
    return ReadScene(fileName, VRML_1, options, [&](std::unique_ptr<CVrmlFile> file, CVrmlScene& scene) {
        CVrmlDocument document;
        std::optional<CVrmlError> failure;
        CVrmlTokenizer text(file->ReadText(), VRML_1);
        try {
            ParseVrml1(text, document);
            if (text.EndsInComment()) options.AddLogInfo(IoLogInfo::information, LoadStringW(VRML_OPEN_COMMENT));
        } catch (const CVrmlError& error) {
            // Keeps the error for later, so that what was parsed before it can still be converted.
            failure = error;
        }
        if (!failure && document.roots.empty()) throw CVrmlError{LoadStringW(VRML_NO_NODES)};
        // Needs the length, so it must come before the file is released.
        scene.AllowForFile(file->GetLength());
        file.reset();

        ConvertVrml1(document, scene);
        // After a syntax error, a scene without geometry counts as failed; with some geometry it
        // is kept and the error is only logged.
        if (failure && scene.Get().GetNodeNbr(nullptr, OBJECT_GEOMETRY) == 0) throw *failure;
        if (failure) options.AddLogInfo(IoLogInfo::error, FormatString(VRML_PARTLY_READ, failure->text));
    });
}

void CVrml97Io::LoadDefaultOptions(CSceneImportOptions& options) {
    options.m_swap = 0;
    options.m_forcedFlags = IMPORT_CLEAN_GROUPS;
    options.m_defaultFlags = 0;
}

C3DScene* CVrml97Io::Read(const CString& fileName, CSceneImportOptions& options) {
    return ReadScene(fileName, VRML_97, options, [&](std::unique_ptr<CVrmlFile> file, CVrmlScene& scene) {
        scene.Get().SetFilename(CFileNameSpec(fileName, 0)); // pictures are looked for beside it
        CVrml97World world(scene);
        const CVrml97Document& document = world.Load(fileName, *file);
        file.reset();
        CVrml97Converter(world, scene).Convert(document);
    });
}

CStringArray CVrml97Io::GetCompanionFiles(const CString& fileName) {
    CSceneImportOptions log; // only the whole world tells which files its prototypes put in line
    // Reads the file completely; if that fails, the list is empty.
    const CRef<C3DScene> scene(Read(fileName, log));
    return scene ? scene->GetCompanionFiles() : CStringArray();
}
