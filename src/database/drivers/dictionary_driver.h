// A driver that lists the data files of a dictionary. dictionary_api.h says what the entries do.
#pragma once
#include "database/drivers/description_api.h"
#include "database/drivers/dictionary_api.h"
#include "database/drivers/driver_dll.h"

namespace vr {

// A description that the driver did not give is empty.
struct DictionaryFile {
  std::string path, driverName;
  TableDescription table;
  TableIndexes indexes;
};

struct DictionaryLogOn {
  std::string location, connectText, user, password;
  bool withoutPrompt = false;
};

class PhysDictDriver : public DriverDLL {
 public:
  explicit PhysDictDriver(std::string_view name);

  ErrorCode Start() override { return InitPhysicalDictionary(); }
  ErrorCode End() override { return TermPhysicalDictionary(); }
  ErrorCode InitPhysicalDictionary();
  ErrorCode TermPhysicalDictionary();
  ErrorCode FetchDictionaryName(std::string& name);

  // The engine asks none of these four. A driver that lacks one is refused all the same.
  ErrorCode CanFetchSingleDataFileInfo(bool& answer);  // Whether FetchDictFileInfo works.
  ErrorCode CanFetchDataFileIndexInfo(bool& answer);
  ErrorCode CanBuildIndex(bool& answer);
  ErrorCode CanFetchDataFileLinksInfo(bool& answer);

  // A file that the driver does not recognise is no failure, and leaves nothing to close.
  ErrorCode OpenDictionaryIfRecognized(const std::string& path, const DictionaryLogOn&, bool& recognized,
                                       DriverHandle& dictionary);
  ErrorCode CloseDictionary(DriverHandle dictionary);

  // Answers error::notImplemented when the driver cannot limit its list.
  ErrorCode FetchLimitedDictInfo(DriverHandle dictionary, const DictionaryLogOn&);
  // For both, an index whose key names a field that its table lacks is error::dictionaryIntegrityError.
  ErrorCode FetchDictionaryInfo(DriverHandle dictionary, std::vector<DictionaryFile>&,
                                bool namesOnly = false);
  // Answers error::notSupported before version 1.4, and error::databaseFileNotFound when nothing is handed
  // out.
  ErrorCode FetchDictFileInfo(DriverHandle dictionary, const std::string& tableName, const DictionaryLogOn&,
                              DictionaryFile&);

 private:
  ErrorCode describeFile(const DictFileEntry&, DictionaryFile&) const;

  VR_BIND(dictionary_entry, CanFetchSingleDataFileInfo, canFetchSingle_, {.from = 5});
  VR_BIND(dictionary_entry, CanFetchDataFileIndexInfo, canFetchIndexes_);
  VR_BIND(dictionary_entry, CanBuildIndex, canBuildIndex_);
  VR_BIND(dictionary_entry, CanFetchDataFileLinksInfo, canFetchLinks_);
  VR_BIND(dictionary_entry, InitPhysicalDictionary, init_, {.startsOrEnds = true});
  VR_BIND(dictionary_entry, TermPhysicalDictionary, term_, {.startsOrEnds = true});
  VR_BIND(dictionary_entry, FetchDictionaryName, fetchName_);
  VR_BIND(dictionary_entry, FreeDictionaryName, freeName_);
  VR_BIND(dictionary_entry, OpenDictionaryIfRecognized, open_, {.upTo = 5});
  VR_BIND(dictionary_entry, OpenDictionaryIfRecognizedVer16, open16_, {.from = 6});
  VR_BIND(dictionary_entry, CloseDictionary, close_);
  VR_BIND(dictionary_entry, FetchLimitedDictInfo, limit_,
          {.need = Optional, .absent = error::notImplemented});
  VR_BIND(dictionary_entry, FetchDictionaryInfo, fetchFiles_, {.upTo = 3});
  VR_BIND(dictionary_entry, FetchDictionaryInfo2, fetchFiles2_, {.from = 4});
  VR_BIND(dictionary_entry, FreeDictionaryInfo, freeFiles_);
  VR_BIND(dictionary_entry, FetchDictFileInfo, fetchFile_, {.from = 4, .upTo = 5});
  VR_BIND(dictionary_entry, FetchDictFileInfoVer16, fetchFile16_, {.from = 6});
  VR_BIND(dictionary_entry, FreeDictFileInfo, freeFile_, {.from = 4});
};

}  // namespace vr
