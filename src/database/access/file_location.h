// Where a table's file lies. A report remembers the folder both as it was and relative to its own, so that it
// finds its data again after both have been moved. Stored paths may come from another system: they may have
// a drive, "\" as the separator and letters of another case.
#pragma once
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace vr {

struct DBFileLocation {
  std::string fileName;        // with its extension
  std::string relativeFolder;  // from a base folder; ends in a separator
  std::string folder;          // absolute; ends in a separator

  // Splits a path into its folder and its file name.
  static DBFileLocation FromPath(std::string_view path);

  std::string GetFullPath() const { return folder + fileName; }
  std::string GetBaseName() const;
  std::string GetExtension() const;  // with its point

  // The folder that `relativeFolder` names when taken from `base`, which ends in a separator. Answers nothing
  // when the base is empty or has too few levels.
  std::optional<std::string> ResolveRelativeFolder(std::string_view base) const;
  // The same, followed by the file name.
  std::optional<std::string> GetPathFromBase(std::string_view base) const;
  // Sets `relativeFolder` to the way from `base` to `folder`. Does nothing when one of them is empty or they
  // lie on different drives.
  void ComputeRelativeFolder(std::string_view base);
};

// The path of a file that belongs to another one, such as a field's memo file. Nothing here uses it.
struct DBRelativeLocation {
  std::string path;
};

// Splits a table's location. A location on a server, which begins with "<", and a bare name without an
// extension stay whole as the file name.
DBFileLocation DBSplitLocation(std::string_view location);

// The path under which a stored file is found here. It is sought as stored, then ignoring letter case, then
// beside the report in both ways. A relative path counts from the report's folder. When there is no such
// file, the answer is the first place that was tried.
std::string findStoredFile(std::string_view storedPath, std::string_view reportFolder);
// Where stored files lie that have moved together with the report, by their stored paths. Only files of one
// name tell that; others are found beside the report. `formerFolder` becomes the folder in which the report
// was, and stays empty when less than two such files are found, of which one may have a relative path. A
// further call may give it back.
std::map<std::string, std::string> findMovedFiles(std::span<const std::string> storedPaths,
                                                  std::string_view reportFolder, std::string& formerFolder);

bool isRelativePath(std::string_view path);
// Whether two stored paths name the same file or folder. Letter case counts, except in paths from a drive or
// a server of another system. Two empty paths are the same.
bool sameStoredPath(std::string_view a, std::string_view b);

// Whether the extension of the path's file name is this one, given without its point, in any letter case.
bool hasFileExtension(std::string_view path, std::string_view extension);

}  // namespace vr
