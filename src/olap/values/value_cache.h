// The values of all OLAP grids of a report, by grid and key: in temporary storage, but for those of each grid
// that were wanted last. Saved with a report they are:
//
//   0    2   1536
//   2    2   size of the header: 28
//   4    4   count of entries
//   8    2   1536
//   10   4   where the index begins
//   14   4   its length
//   18   4   where the grids begin
//   22   4   their length
//   26   2   version of the grids (stored_olap_grid.h); a header of 26 bytes stands for 1536
//   grids    one behind the other
//   index    for each: the grid's key   4 bytes: where it begins among the grids   length of its text   text
#pragma once
#include <map>

#include "engine/totals/spill/spill_bytes.h"
#include "olap/values/olap_value_grid.h"

namespace vr {

class RDReportDefinition;

class SpilledValueCache : public QMObject {
 public:
  explicit SpilledValueCache(RDReportDocument&);
  ~SpilledValueCache() override;

  // Null if there is none. One that cannot be read answers error::storedGridNotRead, and is forgotten.
  ErrorCode Lookup(RDOlapGridObject&, const std::string& key, Ref<DSOLAPGrid>&);
  ErrorCode Add(RDOlapGridObject&, const std::string& key, Ref<DSOLAPGrid>);  // Replaces what is there.
  // Takes the values from the grid, and keeps them for grids that show the same. They are not saved.
  void SetAside(const RDOlapGridObject&, const std::string& shown);
  bool TakeBack(RDOlapGridObject&, const std::string& shown);  // Answers whether there are some.
  void Clear();
  bool IsEmpty() const { return grids_.empty(); }

  // Save and Load use the whole file. They answer error::gridsNotSaved and error::gridsNotLoaded; after a
  // failed Load the cache is empty.
  ErrorCode Save(QMFileBase&, uint16_t gridVersion);
  ErrorCode Load(QMFileBase&);

 private:
  struct Entry {
    uint32_t offset, length;
    uint16_t version;
  };
  using Entries = std::map<std::string, Entry>;
  struct ValuesOfGrid {
    Entries entries;
    std::string lastKey;
    Ref<DSOLAPGrid> last;  // A page asks for the same one again.
  };
  struct Storage {
    explicit Storage(TempStorageCache* files) : file(files) {}
    SpillFile file;
    SpillBytes bytes{file};
  };

  RDReportDefinition& definition() const;
  ErrorCode read(RDOlapGridObject&, const Entry&, Ref<DSOLAPGrid>&);
  // The bytes of a grid in the wanted version, under the key that it has there.
  ErrorCode repack(RDOlapGridObject&, const Entry&, uint16_t key, uint16_t version, std::string& bytes);
  ErrorCode write(QMFileBase&, uint16_t gridVersion);
  ErrorCode readFile(QMFileBase&);

  RDReportDocument& document_;
  std::map<RDOlapGridObject*, ValuesOfGrid> grids_;
  std::map<std::string, Entries> setAside_;  // by what their grids have shown
  std::unique_ptr<Storage> storage_;
};

}  // namespace vr
