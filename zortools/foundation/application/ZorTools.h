#pragma once

/// Counts the users of the foundation services, which work without it; the last `CloseZorTools` brings the table of
/// file formats back to its start.
void InitZorTools();
void CloseZorTools();
