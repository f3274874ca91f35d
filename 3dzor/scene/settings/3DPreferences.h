#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "platform/core/Array.h"
#include "zortools/foundation/records/CustomData.h"

#include <mutex>

/// How a point's normal weighs the faces around it.
enum _NormalSmoothMode : unsigned;

enum _GL_VIEW_FIELDS : unsigned {
    GL_VIEW_MATRIX = 0x1,
    GL_VIEW_MODE = 0x8,
    GL_VIEW_POINT_OF_VIEW = 0x10,
};

/// How a 3D view shows a scene, and from where.
struct _GlViewSettings {
    static constexpr unsigned kFromMatrix = 7; ///< the point of view that the matrix gives

    unsigned fields = GL_VIEW_MODE | GL_VIEW_POINT_OF_VIEW; ///< which of the others count
    unsigned viewMode = 0x700E14;
    unsigned pointOfView = 5;
    C4x4TMatrix<float> matrix = C4x4TMatrix<float>();
};

/// The settings of the 3D library that last from one run to the next. One object serves the whole process and all its
/// threads; changes reach the file with Save, which the last Close3DZor calls.
class C3DPreferences {
public:
    /// Loads the file on the first call; what is missing or unreadable has its default.
    static C3DPreferences& Get3DPreferences();

    bool Save();

    /// Folders searched for texture images after the scene's own, and for objects that scenes refer to.
    CStringArray GetTexturePaths() const;
    void SetTexturePaths(const CStringArray& folders);
    CStringArray GetLWPaths() const;
    void SetLWPaths(const CStringArray& folders);

    static constexpr wchar_t kMayaConverterName[] = L"Maya2Brindlex";
    /// The stored program if it can be run and, with `checkStamp`, was stored by this release; else the one that came
    /// with the application. `ok` is false, and the path empty, when there is neither.
    CString GetMayaPath(bool& ok, bool checkStamp) const;
    /// A change, or `force`, makes the running converter quit. Unless `quiet` the user hears of a missing file. Defined
    /// beside the exchange with the converter, of which settings know nothing.
    void SetMayaPath(const CString& path, bool quiet, bool force);

    /// Subdivision of patches that have no level of their own.
    unsigned GetPatchLevel() const;
    void SetPatchLevel(unsigned level);

    /// Largest angle between faces that share a smooth normal, in radians; a value outside 0 to 180 degrees is ignored.
    float GetSmoothAngle() const;
    void SetSmoothAngle(float radians);
    _NormalSmoothMode GetSmoothMode() const;
    void SetSmoothMode(_NormalSmoothMode mode);

    /// Angle from which the isometric points of view look down, in radians.
    float GetViewAngle() const;
    void SetViewAngle(float radians);

    /// How views start, those of a kind that the key names or, with 0, all others. A kind without settings of its own
    /// gets the common ones; false when there are none either, and the settings are the built-in ones.
    bool GetDefaultGLViewSettings(_GlViewSettings& settings, unsigned key = 0) const;
    bool HasDefaultGLViewSettings(unsigned key = 0) const;
    void SetDefaultGLViewSettings(const _GlViewSettings& settings, unsigned key = 0);
    void RemoveDefaultGLViewSettings(unsigned key = 0);

    /// Free entries of other parts of the system, found again only with the same size.
    bool GetBinaryData(unsigned key, void* buffer, unsigned size) const;
    void SetBinaryData(unsigned key, const void* buffer, unsigned size);

private:
    /// The entries, which nobody else touches until the statement ends.
    template <class Data> struct CLocked {
        std::unique_lock<std::mutex> lock;
        Data* data;
        Data* operator->() const { return data; }
    };

    C3DPreferences();
    CLocked<CCustomData> Lock() { return {std::unique_lock(m_lock), &m_data}; }
    CLocked<const CCustomData> Lock() const { return {std::unique_lock(m_lock), &m_data}; }

    void StoreMayaPath(const CString& path);
    CStringArray GetFolders(unsigned key) const;
    unsigned GetUInt(unsigned key, unsigned missing) const;
    float GetFloat(unsigned key, float missing) const;

    mutable std::mutex m_lock;
    CCustomData m_data;
    CCustomData m_saved; // what the file holds
};
