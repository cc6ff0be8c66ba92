// The files of one export. Each is written in one of three ways:
//
//   by the format library      which names it too
//   through the destination    if that has an open callback
//   here                       If the destination has a name for it, it appears there when the export has
//                              succeeded. Any other lies in a private folder until the end.
#pragma once
#include <optional>
#include <vector>

#include "framework/base/error.h"
#include "framework/files/file.h"
#include "output/export/library.h"
#include "platform/print/whole_file.h"
#include "platform/system/private_folder.h"

namespace vr {

class ExportOutput {
 public:
  ExportOutput(const ExportFileList*, ExportDestinationDll&, ExportHandle destination,
               const ExportDestinationIO*);
  ~ExportOutput();  // Abandons what is still open, and removes all files of its own.
  ErrorCode Open();
  // Call it again when the library's list has grown: it adds only the new files.
  void AddFiles(const ExportFileList*);

  // ---- For libraries: an ExportCode. A failed write is remembered, since a library may not heed it.
  int32_t Write(uint32_t file, const void* bytes, uint32_t length, uint32_t* written);
  int32_t Seek(uint32_t file, int32_t origin, int64_t offset, uint64_t* position);
  ErrorCode GetFailure() const { return failure_ ? QMSetCurrentError(failure_) : ErrorCode(); }
  std::string GetTargetFolder() const;  // of the first file that the destination has named; empty: none

  // Replaces what the first file holds by the report that `save` writes to the path that it is given.
  template <class Save>
  ErrorCode SaveReport(Save save) {
    std::string path;
    if (auto e = beginReport(path)) return e;
    if (auto e = save(path)) return e;
    return finishReport(path);
  }

  ErrorCode Finish();  // Closes all, and puts the files with names in their places.
  void Abandon();

  // ---- For the destination, once finished
  // The path of each file; null for one that was written through the destination.
  const std::vector<const char*>& GetNames() const { return names_; }
  bool HasOwnFiles() const;  // Whether the engine has written any itself.

 private:
  enum class Writer { Library, Destination, Engine };
  struct File {
    Writer writer = Writer::Engine;
    std::string path;
    bool isPlaced = false, isOpen = false;  // The file is placed where the destination has named it.
    std::unique_ptr<WholeFile> whole;       // a placed one
    std::unique_ptr<QMFile> file;           // any other
  };
  const PrivateFolder& privateFolder();
  std::string placeOfPrivateFolder() const;
  ErrorCode open(File&);
  ErrorCode write(File&, std::string_view) const;
  ErrorCode closeThroughDestination(File&, bool abandon);
  ErrorCode beginReport(std::string& path);
  ErrorCode finishReport(const std::string& path);
  int32_t remembered(ErrorCode);

  ExportDestinationDll& library_;
  const ExportHandle destination_;
  const ExportDestinationIO io_;
  std::optional<PrivateFolder> folder_;
  std::vector<File> files_;
  std::vector<const char*> names_;
  QMErrorInfoPtr failure_;
};

}  // namespace vr
