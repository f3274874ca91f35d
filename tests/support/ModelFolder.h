#pragma once

#include "tests/TemporaryFolder.h"

#include <vector>

/// A folder with the example "lighthouse.obj", in which the command line can be run.
class ModelFolder : public TemporaryFolder {
public:
    ModelFolder();

    /// Runs the command line there, with arguments as a shell takes them; true when it succeeds.
    bool RunCommandLine(const std::string& arguments) const;
    /// The faces of an OBJ file, each with its object, its material and the values at its corners, in an order that
    /// does not depend on the file's.
    std::vector<std::string> ReadFaces(const std::string& name) const;
    /// Empty when two OBJ files hold the same faces, and some; else says how they differ.
    std::string Compare(const std::string& first, const std::string& second) const;
    bool Has(const std::string& name) const { return exists(Path() / name); }
};
