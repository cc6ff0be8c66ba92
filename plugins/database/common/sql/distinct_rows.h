// Leaves out the rows that repeat earlier ones. SQLite looks each row up in a tree for that, which takes
// several times as long as a hash table.
#pragma once
#include "plugins/database/common/sql/many_texts.h"
#include "plugins/database/common/sql/rows_ahead.h"

namespace vr::sql {

class DistinctRows final : public CountedRows {
 public:
  explicit DistinctRows(std::unique_ptr<CountedRows> all) : rows_(std::move(all)) {}

  const Cell* next() override;
  size_t cellCount() const override { return rows_->cellCount(); }

 private:
  const std::unique_ptr<CountedRows> rows_;
  ManyTexts delivered_;
  std::string bytes_;  // of the row
};

}  // namespace vr::sql
