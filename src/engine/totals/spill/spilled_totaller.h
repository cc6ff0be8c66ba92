// Keeps subtotals in temporary storage: 16 bytes of each stay in memory. They arrive from a totaller that
// collects the records, as groups end; from one that has all its totals; or from saved data.
#pragma once
#include "engine/totals/spill/cross_tab_grid_store.h"
#include "engine/totals/spill/spilled_level.h"
#include "engine/totals/totaller.h"
#include "framework/base/pool.h"

namespace vr {

class DSSpilledTotaller : public DSTotallerBase, public Pooled<DSSpilledTotaller, 8192> {
 public:
  // A totaller for the totals of another one, or of saved data. It takes no records.
  DSSpilledTotaller(DSTotallerInfo&, DSDataSourceBase&, TempStorageCache*);
  // A totaller for records. The description must allow it: see DSTotallerInfo::CanSpill.
  DSSpilledTotaller(DSTotallerInfo&, DSDataSourceBase&, TempStorageCache*, SuppliedTotals);
  ~DSSpilledTotaller() override;
  ErrorCode Init() override;

  // ---- The totals of others
  ErrorCode AddSubtotal(const DSSubtotalHandle&);  // After all that are within it. Also: AddMergedSubtotal
  ErrorCode CopyFrom(DSTotallerBase&, DSReadProgressListener*);
  // See DSTotaller.
  ErrorCode LoadFromStream(QMFileBase&, uint32_t start, uint32_t length, bool olderFormat,
                           DSReadProgressListener*);
  ErrorCode SaveToStream(QMFileBase&, uint32_t& start, uint32_t& length, DSReadProgressListener*);

  // ---- The first pass. Without records to take, or after it, these two answer error::notSupported.
  ErrorCode AddRecord(DSRecordStore&) override;
  ErrorCode FinishTotals(DSReadProgressListener* = nullptr) override;
  void Flush() override;  // gives up the memory of what was read last; despite its name it writes nothing
  void ClearRecordBuffer() override;
  const DSSubtotaller* GetOpenSubtotal(uint16_t level) const;  // Null once they have all ended.

  uint32_t GetRecordCount() const override;
  ErrorCode PositionRecord(uint32_t sortedIndex, uint32_t& readingPosition, DSRecordStore&) override;
  uint32_t GetGroupCount(uint16_t level) const override;
  ErrorCode CreateSpilledCopy(std::unique_ptr<DSTotallerBase>&, TempStorageCache*,
                              DSReadProgressListener*) override;

  // ---- For its handles
  SpilledLevel& GetLevel(uint16_t level) const { return *levels_[level]; }
  CrossTabGridStore& GetGrids();
  SpilledLevel::Siblings GetChildren(uint16_t level, uint32_t index) const;

 protected:
  SubtotalHandle findGroup(uint16_t level, uint32_t index, IndexKind) override;

 private:
  ErrorCode addTree(const DSSubtotalHandle&);
  ErrorCode addName(const DSSubtotalHandle&);
  ErrorCode addMissingNames();
  ErrorCode loadCompressed(QMFileBase&, DSReadProgressListener*);
  StoredLevels storedLevels() const;
  void trim();

  SpillFile file_;
  std::vector<std::unique_ptr<SpilledLevel>> levels_;  // from the report inwards
  std::unique_ptr<CrossTabGridStore> grids_;           // none until somebody asks for them
  std::unique_ptr<DSTotaller> partner_;                // Collects the records, and has the groups still open.
};

}  // namespace vr
