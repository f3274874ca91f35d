#pragma once

#include "platform/core/Prompt.h"
#include "tests/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <set>

/// A folder to work in, and a user who gives the same answer to all questions.
class ShellTest : public testing::Test {
protected:
    /// Holds what a shell, a URL or a list of lines would stumble over.
    static constexpr char kOddName[] = "$(touch x) 100%\n\xFF#";

    ShellTest() {
        m_hook = SetPromptHook([this](const Prompt& prompt) {
            asked.push_back(ToUtf8(prompt.text));
            return (prompt.type & MB_TYPEMASK) == MB_OK ? IDOK : answer;
        });
        remove_all(Trash().parent_path());
    }
    ~ShellTest() override { SetPromptHook(m_hook); }

    static std::filesystem::path Trash() { return std::filesystem::path(getenv("XDG_DATA_HOME")) / "Trash/files"; }
    /// The files, links and empty folders below a folder.
    static std::set<std::string> List(const std::filesystem::path& top) {
        std::set<std::string> names;
        if (!exists(top)) return names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(top))
            if (entry.is_symlink() || !entry.is_directory() || is_empty(entry.path()))
                names.insert(entry.path().lexically_relative(top));
        return names;
    }
    std::set<std::string> List() const { return List(folder.Path()); }
    CString MakeFolder(const std::string& name) const {
        create_directories(folder.Path() / name);
        return folder.File(name + '/');
    }

    TemporaryFolder folder;
    int answer = IDYES;
    std::vector<std::string> asked;

private:
    PromptHook m_hook;
};
