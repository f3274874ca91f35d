/*
 * Keeps the settings of a batch run in a record, reads them back, and derives flags and result
 * folders from them. Reading and writing visit the same list of ids, so both directions agree; the
 * levels go separately, as one block of doubles. Any other setting that the list lacks is lost on
 * the way through the record. Flags and folders are worked out anew at each call, so they follow
 * later changes of the fields.
 */
#include "engine/reduction/batch/BatchSettings.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/files/BatchInfo.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"

namespace {

/// Calls visit(id, value) for every setting but the levels.
template <class Settings, class Visitor> void VisitSettings(Settings& settings, const Visitor& visit) {
    // The type of a field chooses the overload that stores it, so a changed type or id no longer
    // fits records written before.
    visit("SIZE"_4cc, settings.sizeMode);
    visit("MODE"_4cc, settings.optimizeMode);
    visit("UVTO"_4cc, settings.textureTolerance);
    visit("VCTO"_4cc, settings.colourTolerance);
    visit("NMTH"_4cc, settings.normalThreshold);
    visit("SYTO"_4cc, settings.symetryTolerance);
    visit("COST"_4cc, settings.highestCost);
    visit("HDND"_4cc, settings.hiddenNodes);
    visit("LEAS"_4cc, settings.movesLeast);
    visit("PROG"_4cc, settings.sparesSmall);
    visit("HEAL"_4cc, settings.healsSeams);
    visit("MRGD"_4cc, settings.mergeDistance);
    visit("MRGC"_4cc, settings.mergesCoplanar);
    visit("FOLD"_4cc, settings.folder);
    visit("NAME"_4cc, settings.name);
    visit("REPL"_4cc, settings.replacesNamed);
    visit("EXTN"_4cc, settings.extension);
    visit("EXTO"_4cc, settings.otherExtension);
    visit("FSSA"_4cc, settings.formatOptions); // where a format chooser keeps them
    visit("SUFX"_4cc, settings.suffix);
    visit("SRCF"_4cc, settings.sourceFolder);
    visit("SUBF"_4cc, settings.withSubfolders);
    visit("BESI"_4cc, settings.besideEach);
    visit("TREE"_4cc, settings.recreatesTree);
    visit("LOGF"_4cc, settings.writesLog);
    visit("EXPF"_4cc, settings.exportFlags);
}

struct CRecordReader {
    const CCustomData& record;
    // The present value is also the fallback, so an id that the record lacks leaves the default.
    void operator()(uint32_t id, unsigned& value) const { record.GetUInt(id, value, value); }
    void operator()(uint32_t id, int& value) const { record.GetInt(id, value, value); }
    void operator()(uint32_t id, float& value) const { record.GetFloat(id, value, value); }
    void operator()(uint32_t id, double& value) const { record.GetDouble(id, value, value); }
    void operator()(uint32_t id, bool& value) const { record.GetBool(id, value, value); }
    // The copy keeps the fallback apart from the string that is being filled.
    void operator()(uint32_t id, CString& value) const { record.GetString(id, value, CString(value)); }
    void operator()(uint32_t id, CCustomData& value) const { record.GetCustomData(id, value); }
};

struct CRecordWriter {
    CCustomData& record;
    void operator()(uint32_t id, unsigned value) const { record.SetUInt(id, value); }
    void operator()(uint32_t id, int value) const { record.SetInt(id, value); }
    void operator()(uint32_t id, float value) const { record.SetFloat(id, value); }
    void operator()(uint32_t id, double value) const { record.SetDouble(id, value); }
    void operator()(uint32_t id, bool value) const { record.SetBool(id, value); }
    void operator()(uint32_t id, const CString& value) const { record.SetString(id, value); }
    void operator()(uint32_t id, const CCustomData& value) const { record.SetCustomData(id, value); }
};

}

unsigned CReductionSettings::GetOptimizerFlags() const {
    // With both set, movesLeast wins and sparesSmall has no effect.
    const unsigned sharing = movesLeast ? SCENEOPTIMIZER_LEAST_MOVEMENT : sparesSmall ? SCENEOPTIMIZER_PROGRESSIVE : 0u;
    return hiddenNodes ? sharing | SCENEOPTIMIZER_HIDDEN_NODES : sharing;
}

unsigned CReductionSettings::GetExportFlags() const {
    return hiddenNodes ? exportFlags | EXPORT_HIDDEN_OBJECTS : exportFlags;
}

CBatchSettings::CBatchSettings(const CCustomData& record) {
    VisitSettings(*this, CRecordReader{record});
    // A block shorter than one double leaves the default level of 1. Otherwise a remainder is cut
    // off: 20 bytes give 2 levels, read from the first 16.
    if (const uint32_t size = record.GetDataSize("LVLS"_4cc); size >= sizeof(double)) {
        levels.resize(size / sizeof(double));
        record.GetBinary("LVLS"_4cc, levels.data(), uint32_t(levels.size() * sizeof(double)));
    }
}

CCustomData CBatchSettings::GetRecord() const {
    CCustomData record;
    VisitSettings(*this, CRecordWriter{record});
    record.SetBinary("LVLS"_4cc, levels.data(), uint32_t(levels.size() * sizeof(double)));
    return record;
}

CString CBatchSettings::GetResultFolder(const CString& file, const CString& root) const {
    // With a name but no folder the answer is empty, not the file's own folder.
    if (folder.IsEmpty()) return name.IsEmpty() ? fileStripName(file) : CString();
    CString place = folder;
    fileSlashTerminate(place);
    // A file that was named itself has no tree to recreate, so the folder is taken as it stands.
    if (root.IsEmpty() && !besideEach) return place;
    // A relative folder counts from the current directory only if neither a source folder nor
    // besideEach gives it another base. In /work, "out" goes into the BatchInfo as /work/out/, and
    // the folder found is made relative to /work again.
    const bool isFromHere = !besideEach && sourceFolder.IsEmpty() && fileIsPathRelative(place);
    const CString here = fileGetCurrentDirectory();
    BatchInfo info;
    info.m_source = BatchInfo::FOLDER;
    info.m_srcFolder = root;
    info.m_destination = besideEach ? BatchInfo::SUB_FOLDER : BatchInfo::ONE_FOLDER;
    info.m_dstFolder = isFromHere ? fileMakeAbsolutePath(here, place) : place;
    info.m_recreateTree = recreatesTree;
    const CString found = info.GetDstFolder(file);
    return isFromHere ? fileMakeRelativePath(here, found, true) : found;
}
