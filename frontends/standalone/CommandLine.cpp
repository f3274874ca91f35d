/*
 * Turns the words of the command line into settings for a batch, or throws a CUsageError that
 * tells the user what is wrong. ReadArguments looks each option up in kOptions and runs its
 * function at once on the CCommandLine, so a later option can overwrite what an earlier one set.
 * What depends on several words waits for the end: the constructor then asks for a size or an
 * error limit, drops repeated levels and has TakeResultName split the result's name from the
 * models.
 */
#include "frontends/standalone/CommandLine.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "frontends/standalone/Texts.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <limits>
#include <numbers>

namespace {

[[noreturn]] void Fail(unsigned text, const CString& first = {}, const CString& second = {}) {
    throw CUsageError(FormatString(text, first, second));
}

// The largest float, since such values end up in floats. As a max it also tells GetNumber that
// there is no upper limit to mention.
constexpr double kAnyNumber = std::numeric_limits<float>::max();

/// An option's value, with the option's name for complaints.
struct CValue {
    // Filled by position, option first. The text is empty for options without a value and for
    // "--to=".
    CString option, text;
    CString next{}; // the word behind it

    /// Whoever is refused learns what the option takes.
    [[noreturn]] void Refuse(const CString& taken) const {
        // Both halves of a cut number are quoted: "--faces 5 000" is refused as "5 000", not as a
        // 5 that looks right.
        throw CUsageError(FormatString(TEXT_WRONG_VALUE, option, IsCut() ? text + L' ' + next : text, taken));
    }
    /// Whether a blank stands in a number or between two, as in "5 000" and "0.5 0.1".
    bool IsCut() const {
        const auto isNumber = [](const CString& word) {
            return !word.IsEmpty() && word.Str().find_first_not_of(L"0123456789.,") == std::wstring::npos;
        };
        // A file that bears a number as its name is no second half: "--faces 500 2024" is fine
        // where a file 2024 exists.
        return isNumber(text) && isNumber(next) && !fileExists(next);
    }
    // Both limits are allowed values. They are shown as int, so they should be whole numbers; a
    // max of kAnyNumber, which no int holds, takes the other message.
    double GetNumber(double min, double max, unsigned takenWithoutMax = TEXT_TAKES_NUMBER_FROM) const {
        const auto number = ParseDouble(ToUtf8(text));
        if (number && *number >= min && *number <= max && !IsCut()) return *number;
        Refuse(max < kAnyNumber ? FormatString(TEXT_TAKES_NUMBER, int(min), int(max))
                                : FormatString(takenWithoutMax, int(min)));
    }
    // Splits the text at commas, but refuses a list that a blank has cut, as in "--only body,
    // head". A next word that exists as a file or has a model's extension is taken for a model
    // instead, so "--only body, head.obj" passes.
    CStringArray GetList() const {
        const bool mayGoOn = next.Find(L',') == 0 || (text.Str().ends_with(L',') && next.Find(L'-') != 0);
        if (mayGoOn && !next.IsEmpty() && !fileExists(next) && !fileFindParser(next, 0))
            throw CUsageError(FormatString(TEXT_LIST_IS_CUT, option, text, next));
        return SplitAtCommas(text);
    }
    /// The modes of the word that the text is.
    unsigned Choose(std::initializer_list<std::pair<const wchar_t*, unsigned>> words) const {
        // Gathers the words that did not match, so that a refusal can list them all.
        CStringArray taken;
        for (const auto& [word, modes] : words) {
            if (text == word) return modes;
            taken.Add(word);
        }
        Refuse(Join(taken));
    }
};

// A row of kOptions. apply is a plain function pointer, so its lambda can capture nothing and
// works on the line and value alone.
struct COption {
    const wchar_t* name;
    bool hasValue;
    void (*apply)(CCommandLine& line, const CValue& value);
};

// Clears the group before it sets the modes, so the later of two options on one group wins. A
// group of 0 only adds, as for --auto-stop; modes of 0 only clear, as for --allow-thin.
void SetModes(CCommandLine& line, unsigned group, unsigned modes) {
    unsigned& mode = line.settings.optimizeMode;
    mode = (mode & ~group) | modes;
}

/// Whether a number is written in groups of three digits, as 12,500 or 12.500.
bool IsGrouped(const CString& text, wchar_t separator) {
    // Looks only at where the separators stand. "1,234,567" has them at 1 and 5 and ends at 9,
    // each 4 further on, so it is grouped; "0.5" would have to end at 5 but ends at 3, and
    // "1234,5" starts too late.
    const int first = text.Find(separator);
    bool isGrouped = first >= 1 && first <= 3;
    for (int at = first; isGrouped && at >= 0;) {
        const int next = text.Find(separator, at + 1);
        isGrouped = (next < 0 ? text.GetLength() : next) == at + 4;
        at = next;
    }
    return isGrouped;
}

// Shares run from 0 to 1. A part that is no number becomes -1 and fails the range check. "0,1"
// would pass as the levels 0 and 1 but for the rule on zeros, and ",1" as a plain 1 but for the
// rule on a leading comma.
void SetShares(CCommandLine& line, const CValue& value) {
    line.settings.sizeMode = SIZE_FACES | SIZE_BY_RATIO;
    line.settings.levels.clear();
    for (const CString& part : value.GetList()) line.settings.levels.push_back(ParseDouble(ToUtf8(part)).value_or(-1));
    const std::vector<double>& levels = line.settings.levels;
    // A 0 among others is half of a number with a decimal comma, which may also be written without it.
    const bool isWrong = levels.empty() || value.IsCut() || value.text.Find(L',') == 0 ||
                         (levels.size() > 1 && std::ranges::count(levels, 0) > 0) ||
                         !std::ranges::all_of(levels, [](double share) { return share >= 0 && share <= 1; });
    if (isWrong) value.Refuse(LoadStringW(TEXT_TAKES_SHARES));
}

// Counts are whole numbers from 1 to INT_MAX; a part that is no number becomes 0 and is refused.
// "12.000" would read as a whole 12, so grouping with a dot is refused by its look. With a comma
// the order decides: "12,500" rises and is refused, "500,100" falls and gives two levels.
void SetCounts(CCommandLine& line, const CValue& value, unsigned elements) {
    line.settings.sizeMode = elements | SIZE_BY_COUNT;
    line.settings.levels.clear();
    bool isWrong = value.IsCut();
    for (const CString& part : value.GetList()) {
        const double count = ParseDouble(ToUtf8(part)).value_or(0);
        isWrong = isWrong || !(count >= 1 && count <= INT_MAX) || count != std::floor(count) || IsGrouped(part, L'.');
        line.settings.levels.push_back(count);
    }
    const std::vector<double>& levels = line.settings.levels;
    // Levels go down as a rule; 12,500 is one number.
    isWrong =
        isWrong || levels.empty() || (IsGrouped(value.text, L',') && !std::ranges::is_sorted(levels, std::greater()));
    if (isWrong) value.Refuse(LoadStringW(TEXT_TAKES_COUNTS));
}

// Repeating --to or --beside replaces the folder, but mixing the two is refused in either order.
// The test needs folders that are not empty, which both callers see to.
void SetFolder(CCommandLine& line, const CString& folder, bool besideEach) {
    if (!line.settings.folder.IsEmpty() && line.settings.besideEach != besideEach) Fail(TEXT_TWO_FOLDERS);
    line.settings.folder = folder;
    line.settings.besideEach = besideEach;
}

/// keep: neighbours move to the feature, not it to them; protect: it resists moving sideways, too; fix: it does not
/// move.
void SetFeature(CCommandLine& line, const CValue& value, const wchar_t* off, unsigned keep, unsigned protect,
                unsigned fix) {
    // All three bits go first, so "fix" followed by "keep" leaves keep alone.
    SetModes(line, keep | protect | fix,
             value.Choose({{L"keep", keep}, {L"protect", keep | protect}, {L"fix", keep | fix}, {off, 0}}));
}

/// The same for attributes, which are not in the results when they are dropped.
void SetAttribute(CCommandLine& line, const CValue& value, unsigned keep, unsigned protect, unsigned fix,
                  unsigned removal) {
    // Comes first because it refuses unknown words. After that, words other than "drop" take the
    // removal flag back, so a later "--normals keep" undoes an earlier "drop".
    SetFeature(line, value, L"drop", keep, protect, fix);
    unsigned& flags = line.settings.exportFlags;
    flags = value.text == L"drop" ? flags | removal : flags & ~removal;
}

/// Objects get their shares by their sizes, not by how their surfaces move.
void SetRule(CCommandLine& line, bool sparesSmall) {
    line.settings.movesLeast = false;
    line.settings.sparesSmall = sparesSmall;
}

// --freeze and --only set the same mode and differ in the list they fill. Repeated options add
// names instead of replacing them. The text is stored unsplit; GetList serves here to refuse a cut
// or empty list.
void AddNames(CCommandLine& line, CStringArray& names, const CValue& value) {
    SetModes(line, kSelectionModes, OPTIMIZE_FREEZE_SELECTION);
    if (value.GetList().IsEmpty()) Fail(TEXT_NEEDS_VALUE, value.option); // an unset variable would reduce everything
    names.Add(value.text);
}

// Takes "obj" and ".obj" alike and returns it with the dot. "model.obj" becomes ".model.obj",
// whose second dot gives it away as a file name.
CString GetExtension(const CValue& value) {
    const CString extension = value.text.Find(L'.') == 0 ? value.text : L"." + value.text;
    const bool isFileName = extension.Find(L'/') >= 0 || extension.Find(L'.', 1) >= 0; // as the shell makes of "*.obj"
    if (isFileName || !fileFindParser(extension, FILE_WRITABLE)) Fail(TEXT_CANNOT_BE_WRITTEN, value.text);
    return extension;
}

// Names are compared whole, so the order of the rows is free and abbreviations are unknown. An
// option that sets the size must also be named at the end of the loop in ReadArguments, or it
// could be mixed with the others unnoticed.
constexpr COption kOptions[] = {
    {L"--help", false, [](CCommandLine& line, const CValue&) { line.wantsHelp = true; }},
    {L"-h", false, [](CCommandLine& line, const CValue&) { line.wantsHelp = true; }},
    {L"--version", false, [](CCommandLine& line, const CValue&) { line.wantsVersion = true; }},
    {L"-us", false, [](CCommandLine&, const CValue&) { SetTextLanguage(TextLanguage::English); }},
    {L"-fr", false, [](CCommandLine&, const CValue&) { SetTextLanguage(TextLanguage::French); }},

    {L"--ratio", true, [](CCommandLine& line, const CValue& value) { SetShares(line, value); }},
    {L"--faces", true, [](CCommandLine& line, const CValue& value) { SetCounts(line, value, SIZE_FACES); }},
    {L"--points", true, [](CCommandLine& line, const CValue& value) { SetCounts(line, value, SIZE_POINTS); }},
    {L"--max-error", true,
     [](CCommandLine& line, const CValue& value) {
         const double distance = value.GetNumber(0, kAnyNumber);
         // The cost is a squared distance: an error of 0.5 gives 0.25. The square of a large
         // distance can exceed a float, hence the cap before the cast.
         line.settings.highestCost = float(std::min(distance * distance, kAnyNumber));
     }},

    {L"--to", true,
     [](CCommandLine& line, const CValue& value) {
         if (value.text.IsEmpty()) Fail(TEXT_NEEDS_VALUE, value.option);
         // A closing slash or an existing folder settles it; otherwise a name with a writable
         // format is taken for a file and refused. So "--to small.stl" fails, while "--to
         // small.stl/" and a new "--to out" pass.
         const bool isFolder = fileIsSlashTerminated(value.text) || fileIsDirectory(value.text, true);
         if (!isFolder && fileFindParser(value.text, FILE_WRITABLE)) value.Refuse(LoadStringW(TEXT_TAKES_FOLDER));
         CString folder = value.text;
         fileSlashTerminate(folder);
         SetFolder(line, folder, false);
     }},
    {L"--beside", true,
     [](CCommandLine& line, const CValue& value) {
         // Keeps the results beneath each model's own folder. Two dots are refused anywhere, even
         // within a name such as "a..b".
         if (value.text.IsEmpty() || !fileIsPathRelative(value.text) || value.text.Find(L"..") >= 0)
             value.Refuse(LoadStringW(TEXT_TAKES_FOLDER_NAME));
         SetFolder(line, value.text, true);
     }},
    {L"-y", false, [](CCommandLine& line, const CValue&) { line.replaces = true; }},
    {L"--format", true, [](CCommandLine& line, const CValue& value) { line.settings.extension = GetExtension(value); }},

    {L"--borders", true,
     [](CCommandLine& line, const CValue& value) {
         SetModes(line, kBorderModes,
                  value.Choose({{L"protect", OPTIMIZE_PROTECT_BORDERS},
                                {L"fix", OPTIMIZE_EXCLUDE_BORDERS},
                                {L"free", OPTIMIZE_CRUNCH_BORDERS}}));
     }},
    {L"--materials", true,
     [](CCommandLine& line, const CValue& value) {
         SetFeature(line, value, L"free", OPTIMIZE_KEEP_MATERIALS, OPTIMIZE_PROTECT_MATERIALS,
                    OPTIMIZE_EXCLUDE_MATERIALS);
     }},
    {L"--textures", true,
     [](CCommandLine& line, const CValue& value) {
         SetAttribute(line, value, OPTIMIZE_KEEP_UV, OPTIMIZE_PROTECT_UV, OPTIMIZE_EXCLUDE_UV, EXPORT_REMOVE_UV);
     }},
    {L"--colors", true,
     [](CCommandLine& line, const CValue& value) {
         SetAttribute(line, value, OPTIMIZE_KEEP_VC, OPTIMIZE_PROTECT_VC, OPTIMIZE_EXCLUDE_VC,
                      EXPORT_REMOVE_VERTEX_COLORS);
     }},
    {L"--normals", true,
     [](CCommandLine& line, const CValue& value) {
         SetAttribute(line, value, OPTIMIZE_KEEP_NORMALS, OPTIMIZE_PROTECT_NORMALS, OPTIMIZE_EXCLUDE_NORMALS,
                      EXPORT_REMOVE_NORMALS);
     }},
    {L"--texture-tolerance", true,
     [](CCommandLine& line, const CValue& value) { line.settings.textureTolerance = float(value.GetNumber(0, 1)); }},
    {L"--color-tolerance", true,
     [](CCommandLine& line, const CValue& value) { line.settings.colourTolerance = int(value.GetNumber(0, 255)); }},
    {L"--normal-tolerance", true,
     [](CCommandLine& line, const CValue& value) {
         // Given in degrees, kept in radians: 90 becomes about 1.571.
         line.settings.normalThreshold = value.GetNumber(0, 90) * std::numbers::pi / 180;
     }},

    {L"--symmetry", true,
     [](CCommandLine& line, const CValue& value) {
         // The word names the axis across the mirror, the mode the plane itself: x stands for the
         // YZ plane.
         SetModes(
             line, kSymetryModes,
             value.Choose({{L"x", OPTIMIZE_SYMETRY_YZ}, {L"y", OPTIMIZE_SYMETRY_XZ}, {L"z", OPTIMIZE_SYMETRY_XY}}));
     }},
    {L"--symmetry-tolerance", true,
     [](CCommandLine& line, const CValue& value) { line.settings.symetryTolerance = float(value.GetNumber(0, 1)); }},
    {L"--freeze", true, [](CCommandLine& line, const CValue& value) { AddNames(line, line.frozen, value); }},
    {L"--only", true, [](CCommandLine& line, const CValue& value) { AddNames(line, line.reduced, value); }},

    {L"--lock-points", false, [](CCommandLine& line, const CValue&) { SetModes(line, 0, OPTIMIZE_LOCK_POSITION); }},
    {L"--auto-stop", false, [](CCommandLine& line, const CValue&) { SetModes(line, 0, OPTIMIZE_AUTO_STOP); }},
    {L"--allow-thin", false, [](CCommandLine& line, const CValue&) { SetModes(line, OPTIMIZE_COMPACT_FACES, 0); }},
    {L"--allow-flips", false, [](CCommandLine& line, const CValue&) { SetModes(line, OPTIMIZE_PREVENT_FLIP, 0); }},
    {L"--even", false, [](CCommandLine& line, const CValue&) { SetRule(line, false); }},
    {L"--progressive", false, [](CCommandLine& line, const CValue&) { SetRule(line, true); }},
    {L"--skip-hidden", false, [](CCommandLine& line, const CValue&) { line.settings.hiddenNodes = false; }},
    {L"--copy-textures", false,
     [](CCommandLine& line, const CValue&) { line.settings.exportFlags |= EXPORT_MOVE_TEXTURES; }},
    {L"--merge-points", true,
     [](CCommandLine& line, const CValue& value) {
         // "no" is stored as a distance of -1. A distance of 0 is a value of its own and leaves
         // healsSeams on.
         line.settings.healsSeams = value.text != L"no";
         line.settings.mergeDistance =
             line.settings.healsSeams ? float(value.GetNumber(0, kAnyNumber, TEXT_TAKES_NUMBER_FROM_OR_NO)) : -1;
     }},
    {L"--merge-flat", false, [](CCommandLine& line, const CValue&) { line.settings.mergesCoplanar = true; }},
};

/// Without the value that may follow behind "=".
CString GetOptionName(const CString& word) {
    const int equals = word.Find(L'=');
    return equals < 0 ? word : word.Left(equals);
}

/// Null for any other word.
const COption* FindOption(const CString& word) {
    const CString name = GetOptionName(word);
    const auto option = std::ranges::find_if(kOptions, [&](const COption& known) { return name == known.name; });
    return option == std::end(kOptions) ? nullptr : option;
}

/// Web pages make one long dash of two short ones, and blanks at which no word ends.
void RefuseLongDashes(const CString& word) {
    // Refuses a word only if a known option remains once its dashes are made plain and the rest is
    // cut at the first blank. An en dash before "h" fails with the advice to type "-h"; a file
    // whose name merely starts with a long dash passes.
    constexpr std::wstring_view kLong = L"\u2010\u2011\u2012\u2013\u2014\u2015\u2212", kBlanks = L" \u00A0\u2007\u202F";
    const std::wstring text = GetOptionName(word).Str();
    const size_t start = text.find_first_not_of(L'-' + std::wstring(kLong)), end = text.find_first_of(kBlanks);
    // No long dash among the leading ones and no blank: such a word needs no advice, and other
    // checks deal with it.
    const bool isPlain = text.find_first_of(kLong) >= start && end == text.npos;
    if (start == 0 || start >= end || isPlain) return;
    const CString name = text.substr(start, end - start);
    for (const CString& plain : {L"--" + name, L"-" + name})
        if (FindOption(plain)) Fail(TEXT_TYPE_PLAIN, word, plain);
}

/// Takes up names and options. Returns the option that says what is left.
CString ReadArguments(CCommandLine& line, std::span<char*> arguments) {
    bool areAllNames = false;
    CString size;
    for (size_t i = 0; i < arguments.size(); ++i) {
        CString word = FromUtf8(arguments[i]);
        // Must come before the test for names, which would take a word with a long dash in front
        // for a file.
        if (!areAllNames) RefuseLongDashes(word);
        if (areAllNames || word.Find(L'-') != 0 || word == L"-") {
            if (word.IsEmpty()) Fail(TEXT_NAME_RESULT); // an unset variable in quotes
            line.files.Add(word);
            continue;
        }
        if (word == L"--") {
            areAllNames = true;
            continue;
        }
        const CString name = GetOptionName(word);
        const bool holdsValue = name != word;
        const COption* const option = FindOption(word);
        if (!option) Fail(TEXT_UNKNOWN_OPTION, name);
        if (!option->hasValue && holdsValue) Fail(TEXT_TAKES_NO_VALUE, name);
        // Skips the name and the "=": "--ratio=0.5" leaves "0.5". An empty value behind "=" is
        // left to the option's own function.
        CValue value{name, word.Mid(name.GetLength() + 1)};
        if (option->hasValue && !holdsValue) {
            // Uses up the next word, even one that starts with a dash, unless it turns out to be
            // "--" or a known option.
            if (++i < arguments.size()) value.text = FromUtf8(arguments[i]);
            RefuseLongDashes(value.text);
            // The shell leaves nothing of an unset variable, so that the next option stands there.
            if (i == arguments.size() || value.text == L"--" || FindOption(value.text)) Fail(TEXT_NEEDS_VALUE, name);
        }
        // Only a look ahead: i stays, and the loop reads this word in its turn.
        if (i + 1 < arguments.size()) value.next = FromUtf8(arguments[i + 1]);
        option->apply(line, value);
        // Only one kind of size may be given. The same option twice is allowed, and its later
        // levels replace the earlier ones.
        if (name != L"--ratio" && name != L"--faces" && name != L"--points") continue;
        if (!size.IsEmpty() && size != name) Fail(TEXT_TWO_SIZES, size, name);
        size = name;
    }
    return size;
}

/// As the shell takes it for one word.
CString QuoteForShell(CString name) {
    // Within single quotes the shell leaves everything alone but the quote itself, which has to be
    // closed, escaped and opened again: it's becomes 'it'\''s'.
    if (name.Str().find_first_of(L" \t\n'\"\\$`&|;<>()*?[]{}#~!") == std::wstring::npos) return name;
    name.Replace(L"'", L"'\\''");
    return L'\'' + name + L'\'';
}

/// Where the results go when the last name is the result's, as in "model.obj small.stl".
void TakeResultName(CCommandLine& line) {
    CBatchSettings& settings = line.settings;
    // With --to or --beside all names are models, and the last one stays in the list.
    if (!settings.folder.IsEmpty()) return;
    if (line.files.GetSize() < 2) Fail(TEXT_NAME_RESULT);
    const CString result = line.files.back();
    // It may be the last that "scans/*" stands for, and full of models.
    if (fileIsDirectory(result, false)) Fail(TEXT_IS_FOLDER, QuoteForShell(result));
    // One name can serve only one model; several, or a folder of them, need --to or --beside.
    if (line.files.GetSize() > 2 || fileIsDirectory(line.files[0], true)) Fail(TEXT_NEEDS_FOLDER);
    settings.folder = fileStripName(result);
    // Decides what the name keeps. "out/small.stl" gives the name "small" and the extension
    // ".stl", whereas "part-1.5" with "--format stl" stays whole and gets ".stl" added.
    const bool hasFormat = fileFindParser(result, 0) != 0; // "part-1.5" has none
    const bool hasThat = fileGetExtension(result).CompareNoCase(settings.extension) == 0;
    if (hasFormat && !hasThat && !settings.extension.IsEmpty())
        Fail(TEXT_CONTRADICTS_FORMAT, result, settings.extension.Mid(1));
    settings.name = fileStripPath(result, hasFormat);
    if (hasThat) settings.extension = fileGetExtension(result); // "part.STL" is another file than "part.stl"
    if (settings.extension.IsEmpty()) {
        // Without --format the name has to tell the format. An extension that cannot be written is
        // refused by GetExtension below.
        if (fileGetExtension(result).IsEmpty()) Fail(TEXT_NAMES_NO_FORMAT, result, QuoteForShell(result));
        settings.extension = GetExtension({{}, fileGetExtension(result)});
    }
    // With an extension that --format adds it is no file that the user asked to replace.
    settings.replacesNamed = fileGetExtension(result).CompareNoCase(settings.extension) == 0;
    // Several levels make several results, which cannot all bear this one name.
    if (settings.replacesNamed && settings.levels.size() == 1) line.namedResult = result;
    // Otherwise the result would be read as one more model.
    line.files.pop_back();
}

}

CCommandLine::CCommandLine(std::span<char*> arguments) {
    const CString size = ReadArguments(*this, arguments);
    // Help and version need neither a model nor a size, so the checks below are skipped. Wrong
    // options beside them have been refused by then.
    if (wantsHelp || wantsVersion) return;
    settings.withSubfolders = true;
    if (files.IsEmpty()) Fail(TEXT_NAME_RESULT);
    if (size.IsEmpty() && settings.highestCost < 0) Fail(TEXT_NEEDS_SIZE);
    if (size.IsEmpty()) settings.levels = {0}; // as far as the error allows
    auto end = settings.levels.end();          // of those that differ
    // Moves later copies of each level behind end and keeps the order of first appearance: 0.5,
    // 0.2, 0.5, 0.1 becomes 0.5, 0.2, 0.1.
    for (auto level = settings.levels.begin(); level != end; ++level) end = std::remove(level + 1, end, *level);
    settings.levels.erase(end, settings.levels.end());
    // Comes last, as it needs the final extension and the number of different levels: "--faces
    // 500,500" counts as one.
    TakeResultName(*this);
}

// Trims the parts and drops empty ones, so "a, ,b," gives "a" and "b", and a text of commas gives
// an empty list, which callers refuse. Tokenize moves at forward and makes it negative at the end,
// which stops the loop.
CStringArray SplitAtCommas(const CString& text) {
    CStringArray parts;
    for (int at = 0; at >= 0;)
        if (CString part = text.Tokenize(L",", at).Trim(); !part.IsEmpty()) parts.Add(std::move(part));
    return parts;
}

// The lists come from the known formats and go in by position, readable ones before writable ones,
// so TEXT_HELP must name them in that order.
CString GetHelp() { return FormatString(TEXT_HELP, ListModelFormats(FILE_READABLE), ListModelFormats(FILE_WRITABLE)); }
