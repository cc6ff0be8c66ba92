// The values of all OLAP grids of a report, by what they show and key: in temporary storage, but for those of
// each grid that were wanted last. Grids that show the same share them, and they stay when no grid does: undo
// may bring one back while the cube is away. Saved with a report are those of its grids:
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
  void Release(const RDOlapGridObject&);  // It shows something else now, or goes.
  void Clear();
  bool IsEmpty() const;  // No grid has values.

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
    Entries* entries = nullptr;  // in shown_
    std::string lastKey;
    Ref<DSOLAPGrid> last;  // A page asks for the same one again.
  };
  struct Storage {
    explicit Storage(TempStorageCache* files) : file(files) {}
    SpillFile file;
    SpillBytes bytes{file};
  };

  RDReportDefinition& definition() const;
  ValuesOfGrid& valuesOf(RDOlapGridObject&);
  ErrorCode read(RDOlapGridObject&, const Entry&, Ref<DSOLAPGrid>&);
  // The bytes of a grid in the wanted version, under the key that it has there.
  ErrorCode repack(RDOlapGridObject&, const Entry&, uint16_t key, uint16_t version, std::string& bytes);
  ErrorCode write(QMFileBase&, uint16_t gridVersion);
  ErrorCode readFile(QMFileBase&);

  RDReportDocument& document_;
  std::map<RDOlapGridObject*, ValuesOfGrid> grids_;
  std::map<std::string, Entries> shown_;
  std::unique_ptr<Storage> storage_;
};

}  // namespace vr
