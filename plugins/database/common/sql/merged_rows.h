// Makes one result of several that are sorted alike.
#pragma once
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

class MergedRows final : public Rows {
 public:
  // Each row of a part begins with the keys by which it is sorted, and `descending` has an item for each of
  // them. The merged rows have only what stands behind the keys.
  MergedRows(std::vector<std::unique_ptr<Rows>> parts, std::vector<bool> descending);

  const Cell* next() override;  // Rows with equal keys come in the order of the parts.
  // True before the first row: the first `next` waits for each of the parts.
  bool isThereWithin(std::chrono::milliseconds) override;
  void workElsewhere() override;

 private:
  struct Part {
    std::unique_ptr<Rows> rows;
    size_t number;
    const Cell* row = nullptr;
  };
  bool isBefore(const Part&, const Part&) const;
  void moveOn(Part);

  const std::vector<bool> descending_;
  bool hasBegun_ = false;
  std::vector<Part> parts_;  // Parts that have a row. The one whose row comes first stands last.
};

}  // namespace vr::sql
