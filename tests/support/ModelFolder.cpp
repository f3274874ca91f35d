/*
 * Runs the command line in a temporary folder and compares the OBJ files that come out of it.
 * ReadFaces() replaces each index by the line it refers to and sorts the faces, so files that
 * number or order their contents differently still compare equal. Compare() then looks for the
 * first face that differs.
 */
#include "tests/support/ModelFolder.h"

#include "tests/support/SourceFolder.h"

#include <algorithm>
#include <map>
#include <sstream>

ModelFolder::ModelFolder() {
    for (const char* name : {"lighthouse.obj", "lighthouse.mtl", "lighthouse.png"})
        copy(SourceFolder() / "examples" / name, Path());
}

bool ModelFolder::RunCommandLine(const std::string& arguments) const {
    // The program is expected beside the running test's own executable.
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("ombrevax");
    // The arguments stay unquoted for the shell to split, and come last, so that a redirection
    // among them overrides /dev/null.
    return std::system(
               ("cd '" + Path().native() + "' && '" + program.native() + "' >/dev/null " + arguments).c_str()) == 0;
}

std::vector<std::string> ModelFolder::ReadFaces(const std::string& name) const {
    std::map<std::string, std::vector<std::string>> values; // by keyword
    std::vector<std::string> faces;
    std::istringstream file(Read(name));
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        std::string keyword;
        words >> keyword;
        if (keyword != "f") {
            values[keyword].push_back(line);
            continue;
        }
        std::vector<std::string> corners;
        for (std::string corner; words >> corner;) {
            std::istringstream indices(corner);
            std::string& text = corners.emplace_back();
            // Indices count from 1 and a kind may be left out: "3//2" takes the third "v" and the
            // second "vn". One out of range makes at() throw.
            for (const char* kind : {"v", "vt", "vn"})
                if (std::string index; std::getline(indices, index, '/') && !index.empty())
                    text += " " + values[kind].at(std::stoul(index) - 1);
        }
        // A face may start at any corner but keeps its direction: B C A becomes A B C, while C B A
        // becomes A C B.
        std::ranges::rotate(corners, std::ranges::min_element(corners));
        std::string& face = faces.emplace_back();
        for (const char* kind : {"o", "g", "usemtl"})
            if (!values[kind].empty()) face += values[kind].back() + " ";
        for (const std::string& corner : corners) face += corner;
    }
    std::ranges::sort(faces);
    return faces;
}

std::string ModelFolder::Compare(const std::string& first, const std::string& second) const {
    const std::vector<std::string> a = ReadFaces(first), b = ReadFaces(second);
    // Two files without faces count as different, or a failed export could pass.
    if (a.empty() || a.size() != b.size()) return std::to_string(a.size()) + " faces and " + std::to_string(b.size());
    const auto [inFirst, inSecond] = std::ranges::mismatch(a, b);
    return inFirst == a.end() ? "" : *inFirst + "\n" + *inSecond;
}
