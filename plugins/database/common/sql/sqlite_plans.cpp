/*
 * Asks SQLite how it would carry out a query, and remembers the first and last step of the answer
 * under the query's shared text, so queries that share it are explained once while it is kept.
 */
#include "plugins/database/common/sql/sqlite_plans.h"

#include "plugins/database/common/sql/shared_query.h"

namespace vr::sql {

const SqlitePlan& SqlitePlans::of(const std::string& query) {
  constexpr size_t kMostKnown = 16, kWords = 3;  // The latter is the column that has them.
  const SharedQuery shared(query);
  if (const auto known = known_.find(shared.text); known != known_.end()) return known->second;
  const auto steps = connection_.prepare("EXPLAIN QUERY PLAN " + shared.text);
  steps->run(shared.values);
  SqlitePlan plan;
  while (const Cell* cells = steps->next()) {
    plan.lastStep = cells[kWords].bytes;
    // With a single step, both members hold it.
    if (plan.firstStep.empty()) plan.firstStep = plan.lastStep;
  }
  if (known_.size() >= kMostKnown) known_.clear();
  return known_[shared.text] = plan;
}

}  // namespace vr::sql
