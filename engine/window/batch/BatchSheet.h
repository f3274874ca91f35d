#pragma once

#include "engine/window/batch/BatchPages.h"

#include <QWizard>

/// The wizard of a batch: its sources, its optimisation and its destination.
class CBatchSheet : public QWizard {
    Q_OBJECT
public:
    explicit CBatchSheet(const _BatchOmbrevaxOptions& options);

    /// Asks the user, unless the options forbid it, writes the settings back into the host's record and runs the batch.
    /// False when the user cancelled the wizard.
    bool Execute();

private:
    bool Ask();

    CBatchPlan m_plan;
};
