// The driver for catalogues of xBase tables, which reports name "XQCTXBSE.DLL" (see driver_dll.h). It
// describes the tables; the xBase driver reads them.
#include "database/drivers/dictionary_api.h"
#include "framework/options/options_store.h"
#include "model/enums.h"
#include "platform/base/enum_size.h"
#include "plugins/database/common/xbase/description.h"
#include "plugins/database/x2ctxbse/catalogue.h"
#include "plugins/export/common/thread_safe.h"  // defines entries of the library

namespace vr::xbase {
namespace {

using cells::answer;
using cells::takeBack;
using Catalogue = std::vector<ListedTable>;

constexpr uint16_t kMajorVersion = 1, kMinorVersion = 7;  // Its fields are in Layout1.
constexpr char kTableDriver[] = "XQBXBSE.DLL";

const Catalogue& catalogueOf(DriverHandle handle) {
  return *reinterpret_cast<const Catalogue*>(handle);
}

// The tables have the fields that the xBase driver would find under the same options.
TableDescription describe(const Table& table, const std::string& name) {
  // By VRConvertDateTimeType.
  constexpr FieldType kTimestamps[] = {FieldType::String, FieldType::Date, FieldType::DateTime};
  static_assert(std::size(kTimestamps) == enumSize<VRConvertDateTimeType>());
  const auto conversion = size_t(GetDatabaseOptions().ConvertDateTimeOption);
  TableDescription description = descriptionOf(
      table, conversion < std::size(kTimestamps) ? kTimestamps[conversion] : FieldType::DateTime);
  description.name = name;
  return description;
}

// An entry with all that it points to.
class FileBlock : public DictFileEntry {
 public:
  FileBlock(const ListedTable& listed, bool onlyName) : path_(listed.path) {
    TableDescription description{.name = listed.name};
    if (!onlyName) {
      const auto table = Table::open(SourceFile(path_), {.dosStrings = GetDatabaseOptions().DOSString});
      if (!table) SourceFile(path_).failAsDamaged();
      description = describe(*table, listed.name);
      indexes_ = std::make_unique<IndexBlock>(indexesOf(*table, description));
    }
    table_ = std::make_unique<TableBlock>(std::move(description), FieldLayout::Layout1);
    path = path_.c_str();
    driverName = kTableDriver;
    table = table_.get();
    indexes = indexes_.get();
  }

 private:
  const std::string path_;
  std::unique_ptr<TableBlock> table_;
  std::unique_ptr<IndexBlock> indexes_;
};

class ListBlock : public DictionaryInfo {
 public:
  ListBlock(const Catalogue& catalogue, bool onlyNames) {
    for (const ListedTable& listed : catalogue) {
      blocks_.push_back(std::make_unique<FileBlock>(listed, onlyNames));
      entries_.push_back(*blocks_.back());
    }
    fileCount = uint16_t(entries_.size());
    files = entries_.data();
  }

 private:
  std::vector<std::unique_ptr<FileBlock>> blocks_;
  std::vector<DictFileEntry> entries_;
};

DriverCode say(DriverFlag* answer, bool yes) {
  *answer = yes;
  return DriverCode::Ok;
}

}  // namespace

VR_DRIVER_ENTRY(dictionary_entry, PhysDictVersionNumber)(uint16_t* major, uint16_t* minor, DriverMessage) {
  *major = kMajorVersion;
  *minor = kMinorVersion;
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(dictionary_entry, InitPhysicalDictionary)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(dictionary_entry, TermPhysicalDictionary)(DriverMessage) {
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(dictionary_entry, FetchDictionaryName)(char** name, DriverMessage message) {
  return answer(message, [&] { *name = newDriverText(resourceText(textId::xbaseName)); });
}

VR_DRIVER_ENTRY(dictionary_entry, FreeDictionaryName)(char** name, DriverMessage) {
  freeDriverText(name);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(dictionary_entry, CanFetchSingleDataFileInfo)(DriverFlag* answer, DriverMessage) {
  return say(answer, true);
}

VR_DRIVER_ENTRY(dictionary_entry, CanFetchDataFileIndexInfo)(DriverFlag* answer, DriverMessage) {
  return say(answer, true);
}

VR_DRIVER_ENTRY(dictionary_entry, CanBuildIndex)(DriverFlag* answer, DriverMessage) {
  return say(answer, false);
}

VR_DRIVER_ENTRY(dictionary_entry, CanFetchDataFileLinksInfo)(DriverFlag* answer, DriverMessage) {
  return say(answer, false);
}

VR_DRIVER_ENTRY(dictionary_entry, OpenDictionaryIfRecognizedVer16)
(const char* path, DriverFlag* recognized, DriverHandle* dictionary, const char*, const char*, const char*,
 DriverMessage message) {
  *recognized = 0;
  *dictionary = 0;
  return answer(message, [&] {
    SourceFile file{std::string(path)};
    auto catalogue = readCatalogue(file);
    if (!catalogue) return;
    *dictionary = reinterpret_cast<DriverHandle>(new Catalogue(std::move(*catalogue)));
    *recognized = 1;
  });
}

VR_DRIVER_ENTRY(dictionary_entry, CloseDictionary)(DriverHandle dictionary, DriverMessage) {
  delete reinterpret_cast<Catalogue*>(dictionary);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(dictionary_entry, FetchDictionaryInfo2)
(DriverHandle dictionary, DictionaryInfo** info, DriverFlag namesOnly, DriverMessage message) {
  *info = nullptr;
  return answer(message, [&] { *info = new ListBlock(catalogueOf(dictionary), namesOnly != 0); });
}

VR_DRIVER_ENTRY(dictionary_entry, FreeDictionaryInfo)(DictionaryInfo** info, DriverMessage) {
  takeBack<ListBlock>(*info);
  return DriverCode::Ok;
}

VR_DRIVER_ENTRY(dictionary_entry, FetchDictFileInfoVer16)
(DriverHandle dictionary, const char* name, DictFileEntry** entry, DriverFlag, const char*, const char*,
 DriverMessage message) {
  *entry = nullptr;
  return answer(message, [&] {
    const ListedTable* listed = findByName(catalogueOf(dictionary), driverText(name));
    if (!listed) throw Failure(DriverCode::FileNotFound, textId::xbaseCannotOpen, {driverText(name)});
    *entry = new FileBlock(*listed, /*onlyName=*/false);
  });
}

VR_DRIVER_ENTRY(dictionary_entry, FreeDictFileInfo)(DictFileEntry** entry, DriverMessage) {
  takeBack<FileBlock>(*entry);
  return DriverCode::Ok;
}

}  // namespace vr::xbase
