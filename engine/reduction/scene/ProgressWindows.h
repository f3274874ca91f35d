#pragma once

#include "engine/reduction/scene/OmbrevaxProgress.h"
#include "zortools/foundation/user/UserInterface.h"

/// The windows of an optimizer's default progress callback. Each is open from the first begin of its channel to the
/// matching end.
class CProgressWindows {
public:
    void ShowInformation(unsigned message, const OmbrevaxProgressInfo& info);
    /// True when a question for a cancel is answered with yes. A dialog that opens for several meshes has two bars.
    bool ShowProgress(unsigned message, const OmbrevaxProgressInfo& info, bool hasSeveralMeshes);

    CWnd* parent = nullptr;

private:
    std::unique_ptr<CInfoWindow> m_box;
    std::unique_ptr<CProgressWindow> m_dialog;
    int m_boxDepth = 0, m_dialogDepth = 0;
    bool m_hasTwoBars = false;
};
