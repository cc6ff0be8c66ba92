// Leaves out the rows that repeat earlier ones. SQLite looks each row up in a tree for that, which takes
// several times as long as a hash table. The table's memory is limited: when it is full, SQLite starts over
// and goes on by itself.
#pragma once
#include <functional>

#include "plugins/database/common/sql/known_texts.h"
#include "plugins/database/common/sql/rows_ahead.h"

namespace vr::sql {

class DistinctRows final : public CountedRows {
 public:
  using Start = std::function<std::unique_ptr<CountedRows>()>;
  // Both give the same rows, the second without any repetition. It starts when the first has gone.
  DistinctRows(const Start& all, Start distinct) : rows_(all()), startDistinct_(std::move(distinct)) {}

  const Cell* next() override;
  size_t cellCount() const override { return rows_->cellCount(); }

 private:
  std::unique_ptr<CountedRows> rows_;
  Start startDistinct_;  // Empty once it has started.
  KnownTexts delivered_;
  std::string bytes_;  // of the row
};

}  // namespace vr::sql
