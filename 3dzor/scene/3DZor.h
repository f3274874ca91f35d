#pragma once

/// What Init3DZor and Close3DZor leave alone.
enum INIT_3DZOR_FLAGS : unsigned {
    INIT_3DZOR_NO_COMMANDS = 0x1,
    INIT_3DZOR_NO_PLUGINS = 0x2, ///< the format plug-ins are not registered, or not released
};

/// Called once before the first use of the 3D library or the engine: registers the format plug-ins. Neither needs any
/// other start. Each call needs its Close3DZor; only the first and the last of a process do the work.
void Init3DZor(unsigned flags);

/// The last call ends the Maya converter that the process started, saves the 3D preferences and releases the format
/// plug-ins.
void Close3DZor(unsigned flags);
