#pragma once

/// How our writers sign their files, where the format has room for it; so they are told from those of other programs.
/// A macro, since it stands within the sentences of the formats.
#define WRITER_NAME "Kalmivor"
