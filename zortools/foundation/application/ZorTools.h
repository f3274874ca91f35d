#pragma once

/// Starts the foundation services. Every program and library that uses them calls this once and `CloseZorTools` at its
/// end; the last close brings the table of file formats back to its start.
void InitZorTools();
void CloseZorTools();
