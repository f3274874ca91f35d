/*
 * Opens the options dialog for 3D formats and leaves other formats to the base class.
 */
#include "3dzor/viewer/export/3DDlgFormatSelection.h"

#include "3dzor/scene/io/3DIo.h"
#include "3dzor/viewer/export/3DExportSheet.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/ui/dialogs/DefaultDlg.h"

void C3DDlgFormatSelection::ShowFormatProperty(bool loading, CCustomData& properties) {
    if (!(fileGetKindOf(m_format) & FILE_3D)) return CDlgFormatSelection::ShowFormatProperty(loading, properties);
    properties.SetUInt(kImposedExportFlags, m_imposedFlags);
    const bool isAccepted = C3DIo::ShowDialog(m_format, loading, &properties, m_host->GetDialog());
    // Removed even after a cancel, and before the properties are stored, so the imposed flags do
    // not stay with the format.
    properties.RemoveCustom(kImposedExportFlags);
    if (isAccepted) m_properties.SetCustomData(m_format, properties);
}
