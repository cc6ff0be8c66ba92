// Paths. Those in old reports come from another system: "\" separates as "/" does, and a drive may stand in
// front.
#pragma once
#include <string>
#include <string_view>

namespace vr {

struct PathParts {
  std::string drive;      // "C:"
  std::string directory;  // with its last separator
  std::string name;
  std::string extension;  // with its point
  bool hasWildcard = false;
};
PathParts QMSplitPath(std::string_view path);
std::string QMMakePath(const PathParts&);  // adds what separates them, where it is missing
void QMAppendPathPart(std::string& path, std::string_view part);  // with one separator between them
// Absolute, without "." and "..". A path from a drive or a server stays as it is.
std::string QMFullPath(std::string_view);
std::string folderOf(std::string_view path);                      // drive and directory
std::string fileNameOf(std::string_view path);                    // name and extension
bool QMComparePaths(const std::string& a, const std::string& b);  // whether they are the same file

bool IsUNCPath(std::string_view);     // "\\server\share\..."
std::string ToUNC(std::string_view);  // as other machines reach it; local paths stay as they are
bool QMIsURL(std::string_view);       // begins with "http://", in small letters; only a test asks

}  // namespace vr
