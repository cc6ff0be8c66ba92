// A driver that walks the data files of a directory. directory_api.h says what the entries do.
#pragma once
#include "database/drivers/description_api.h"
#include "database/drivers/directory_api.h"
#include "database/drivers/driver_dll.h"

namespace vr {

struct DirectoryOpenOptions {
  std::string user, password;
  bool withoutPrompt = false;
  uint16_t callerValue = 0;  // For the driver alone; the engine leaves it 0.
};

// The members mean what those of DirEntryFileInfo do.
struct DirectoryFile {
  std::string path;
  std::vector<std::string> driverNames;
  std::string tableName, directoryPath, connectText;
  std::optional<FileLogOn> logOn;
};

struct DirectoryTable {
  std::string path;
  const TableDescription* table = nullptr;  // May be null.
};

// The members mean what those of DirFileLink do.
struct DirectoryLink {
  std::string fromFile, toFile;
  std::vector<std::string> fromFields;
  uint16_t toIndex = 0;
  bool partialMatch = false;
};

struct DefaultLookupType {
  uint16_t type = 0;
  bool userMayChange = true;
};

class PhysDirDriver : public DriverDLL {
 public:
  explicit PhysDirDriver(std::string_view name);

  ErrorCode Start() override { return InitPhysicalDirectory(); }
  ErrorCode End() override { return TermPhysicalDirectory(); }
  ErrorCode InitPhysicalDirectory();
  ErrorCode TermPhysicalDirectory();
  ErrorCode FetchDirectoryName(std::string& name);

  ErrorCode CanFetchFileLinksInfo(bool& answer);            // Nothing here asks.
  ErrorCode DefaultFileLinkLookupType(DefaultLookupType&);  // Version 1.0 gives the defaults of the struct.

  // A path that the driver does not recognise is no failure, and leaves nothing to close.
  ErrorCode OpenDirectoryIfRecognized(const std::string& path, const DirectoryOpenOptions&, bool& recognized,
                                      DriverHandle& directory);
  ErrorCode CloseDirectory(DriverHandle directory);

  // First, Next and Seek move to an entry. Before version 1.2 seeking finds nothing.
  ErrorCode FirstDirectoryEntry(DriverHandle directory, bool& found);
  ErrorCode NextDirectoryEntry(DriverHandle directory, bool& found);
  ErrorCode SeekDirectoryEntry(DriverHandle directory, const std::string& name, bool& found);

  ErrorCode FetchDirectoryEntryFileInfo(DriverHandle directory, DirectoryFile&);
  // The links between `current`, the table of the current entry, and `tables`. Its indexes may be null.
  ErrorCode FetchDirectoryEntryFileLinks(DriverHandle directory, std::span<const DirectoryTable> tables,
                                         const DirectoryTable& current, const TableIndexes* currentIndexes,
                                         std::vector<DirectoryLink>&);

 private:
  VR_BIND(directory_entry, CanFetchFileLinksInfo, canFetchLinks_);
  VR_BIND(directory_entry, DefaultFileLinkLookupType, lookupType_, {.from = 1});
  VR_BIND(directory_entry, InitPhysicalDirectory, init_, {.startsOrEnds = true});
  VR_BIND(directory_entry, TermPhysicalDirectory, term_, {.startsOrEnds = true});
  VR_BIND(directory_entry, FetchDirectoryName, fetchName_);
  VR_BIND(directory_entry, FreeDirectoryName, freeName_);
  VR_BIND(directory_entry, OpenDirectoryIfRecognizedEx, openEx_, {.need = Optional});
  VR_BIND(directory_entry, OpenDirectoryIfRecognizedVer8, open8_, {.need = Optional});
  VR_BIND(directory_entry, OpenDirectoryIfRecognized, open_, {.optionalIf = [this] {
            return openEx_ || open8_;
          }});
  VR_BIND(directory_entry, CloseDirectory, close_);
  VR_BIND(directory_entry, FirstDirectoryEntry, first_);
  VR_BIND(directory_entry, NextDirectoryEntry, next_);
  VR_BIND(directory_entry, SeekDirectoryEntry, seek_, {.from = 2, .absent = 0});
  VR_BIND(directory_entry, FetchDirectoryEntryFileInfo, fetchFile_);
  VR_BIND(directory_entry, FreeDirectoryEntryFileInfo, freeFile_);
  VR_BIND(directory_entry, FetchDirectoryEntryFileLinks, fetchLinks_);
  VR_BIND(directory_entry, FreeDirectoryEntryFileLinks, freeLinks_);
};

}  // namespace vr
