#pragma once

#include "engine/reduction/scene/ExtObject.h"
#include "zortools/foundation/records/CustomData.h"

/// How a scene is reduced, to whichever level.
struct CReductionSettings {
    /// See OPTIMIZE_MODE. Channels whose keep bit is missing are not in the results.
    unsigned optimizeMode = OPTIMIZE_PROTECT_BORDERS | OPTIMIZE_COMPACT_FACES | OPTIMIZE_PREVENT_FLIP |
                            OPTIMIZE_KEEP_MATERIALS | OPTIMIZE_KEEP_UV | OPTIMIZE_KEEP_VC | OPTIMIZE_KEEP_NORMALS;
    // See the setters of C3DExtObject; -1 leaves its default.
    float textureTolerance = -1;
    int colourTolerance = -1;
    double normalThreshold = -1;
    float symetryTolerance = -1;
    float highestCost = -1;

    bool hiddenNodes = true;     ///< hidden objects are reduced and saved, too
    bool movesLeast = true;      ///< the objects of a scene lose their faces where its surface moves least
    bool sparesSmall = false;    ///< else: small objects shrink later than large ones, so more than a share may be left
    bool healsSeams = true;      ///< joins points that lie on one another where the file tore a mesh that is reduced
    float mergeDistance = -1;    ///< points that lie closer are merged before; -1 leaves them
    bool mergesCoplanar = false; ///< flat areas become single faces before

    bool MergesBefore() const { return mergeDistance >= 0 || mergesCoplanar; }

    unsigned exportFlags = 0;

    /// The options of a CSceneOptimizer.
    unsigned GetOptimizerFlags() const;
    /// For the options of a save.
    unsigned GetExportFlags() const;
    bool operator==(const CReductionSettings&) const = default;
};

/// Which results a batch run makes of its files, and where.
struct CResultSettings {
    /// Each gives one result: shares or numbers, as the size mode says. 0 takes away all that may go.
    std::vector<double> levels{1};
    unsigned sizeMode = SIZE_FACES | SIZE_BY_RATIO;

    CString sourceFolder;        ///< its models are reduced in place of the host's files
    bool withSubfolders = false; ///< also the models in the sub-folders of that folder, and of those among the files

    // Results
    CString name;              ///< without extension; empty for each file's own
    bool replacesNamed = true; ///< a single result of that name replaces any file, also what its source is read from
    /// Of all results; without folder and name they lie beside their files. It counts from the source folder, if one is
    /// set, and holds the same sub-folders.
    CString folder;
    bool besideEach = false;   ///< the folder counts from each file's own instead, so there is one beside each
    bool recreatesTree = true; ///< else the results of all sub-folders lie together
    CString extension;         ///< with its dot, chooses the format; empty for each file's own
    CString otherExtension;    ///< without `extension`: for the files whose own format cannot be written
    CCustomData formatOptions; ///< stored export options, each under the class of its format
    CString suffix;            ///< follows the name
    bool writesLog = false;    ///< beside the first result, where windows are installed
};

/// What a batch run does with each of its files. Hosts fill it in and hand its record to `DoBatchOptimization`.
struct CBatchSettings : CReductionSettings, CResultSettings {
    CBatchSettings() = default;
    /// Values that the record lacks keep their defaults.
    explicit CBatchSettings(const CCustomData& record);
    CCustomData GetRecord() const;
    /// Of the results of a file. `root` is the folder in which it was found, empty if the file was named itself.
    CString GetResultFolder(const CString& file, const CString& root) const;
};
