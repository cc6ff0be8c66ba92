/*
 * Reads pieces of a file, or of bytes in memory that take its place, and reports failures as
 * Failure with the path. The reads that return a string check their range against the present size
 * before they go on to the raw read. Once keep has put a copy in memory behind the same pointer,
 * the other methods work on it unchanged.
 */
#include "plugins/database/common/xbase/source_file.h"

#include <filesystem>

#include "framework/base/path.h"
#include "framework/base/text.h"
#include "platform/system/names.h"

namespace vr::xbase {
namespace {

DriverCode codeOfOpenFailure(int cause) {
  switch (cause) {
    case CFileException::fileNotFound:
    case CFileException::badPath: return DriverCode::FileNotFound;
    case CFileException::accessDenied:
    case CFileException::sharingViolation: return DriverCode::FilePermission;
    default: return DriverCode::Failed;
  }
}

}  // namespace

SourceFile::SourceFile(const std::string& path) : path_(path) {
  std::error_code unreadable;
  // A path that cannot be examined is not refused here; the open below then finds the cause.
  if (std::filesystem::is_other(path, unreadable))  // Opening a pipe might wait for ever.
    throw Failure(DriverCode::FilePermission, textId::xbaseCannotOpen, {path});
  try {
    file_ = std::make_unique<CFile>(path, CFile::modeRead | CFile::shareDenyNone);
  } catch (const CFileException& failure) {
    throw Failure(codeOfOpenFailure(failure.cause), textId::xbaseCannotOpen, {path});
  }
}

SourceFile::SourceFile(std::string name, std::string bytes)
    : path_(std::move(name)), file_(std::make_unique<CMemFile>(std::move(bytes))) {}

std::optional<SourceFile> SourceFile::beside(const std::string& tablePath, std::string_view extension) {
  const std::string folder = folderOf(tablePath);
  const PathParts table = QMSplitPath(tablePath);
  const std::string name = table.name + std::string(extension),
                    inCapitals = table.name + upperText(extension);
  // "t.dbf" and "t.DBF" may lie in one folder, each with a file of its own.
  const bool hasCapitals = table.extension != lowerText(table.extension);
  // For "t.DBF" and ".fpt" this tries "t.FPT" and then "t.fpt"; for "t.dbf" only "t.fpt". Other
  // mixtures of letter case are left to the listing below.
  for (const std::string& own : {hasCapitals ? inCapitals : name, name})
    if (fileExists(folder + own)) return SourceFile(folder + own);
  for (const std::string& other : filesIn(folder.empty() ? "." : folder, "*" + std::string(extension)))
    if (equalNames(other, name)) return SourceFile(folder + other);
  return {};
}

uint64_t SourceFile::size() const {
  try {
    return file_->GetLength();
  } catch (const CFileException&) {
    throw Failure(DriverCode::Failed, textId::xbaseCannotRead, {path_});
  }
}

void SourceFile::read(uint64_t offset, char* to, size_t count) {
  try {
    file_->Seek(int64_t(offset), CFile::begin);
    // Read may give fewer bytes than were asked for. None at all means that the file ends too
    // early, as when another program shortens it after its size was taken.
    while (count > 0) {
      const size_t got = file_->Read(to, count);
      if (got == 0) failAsDamaged();
      to += got;
      count -= got;
    }
  } catch (const CFileException&) {
    throw Failure(DriverCode::Failed, textId::xbaseCannotRead, {path_});
  }
}

std::string SourceFile::read(uint64_t offset, size_t count) {
  const uint64_t end = size();
  // The subtraction cannot wrap around, as offset + count could. The test comes before the
  // allocation, so that a damaged length does not ask for a huge string.
  if (offset > end || count > end - offset) failAsDamaged();
  std::string bytes(count, 0);
  read(offset, bytes.data(), count);
  return bytes;
}

std::string SourceFile::readUpTo(uint64_t offset, size_t count) {
  const uint64_t end = size();
  // In a file of 1000 bytes, 512 bytes asked for at 900 give 100, and at 1000 or later none.
  return offset < end ? read(offset, std::min<uint64_t>(count, end - offset)) : std::string();
}

void SourceFile::keep(uint64_t mostBytes) {
  const bool isInMemory = dynamic_cast<const CMemFile*>(file_.get());
  // The copy is complete before it replaces the file, so a failed read leaves file_ as it was.
  // Later changes by other programs are no longer seen.
  if (const uint64_t bytes = size(); !isInMemory && bytes <= mostBytes)
    file_ = std::make_unique<CMemFile>(read(0, size_t(bytes)));
}

void SourceFile::failAsDamaged() const {
  throw Failure(DriverCode::FileIntegrity, textId::xbaseDamaged, {path_});
}

}  // namespace vr::xbase
