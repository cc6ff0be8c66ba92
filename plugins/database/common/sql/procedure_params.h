// The parameters of a stored procedure, on their way to and from the engine.
#pragma once
#include "database/drivers/sql_blocks_api.h"
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

// The parameters of a procedure. Each one takes null, and has no value yet.
class ParamListBlock : public SQLParamListB {
 public:
  explicit ParamListBlock(const Table& procedure);
  ParamListBlock(const ParamListBlock&) = delete;

 private:
  const std::vector<Parameter> parameters_;
  std::vector<SQLParamRecordB> records_;
};

using Argument = std::optional<std::string>;  // A value as SQL writes it, or null.

// The argument for each of the procedure's parameters, found by its name. Throws Failure when the list lacks
// one, or has several values or a range for it. The list may be null.
std::vector<Argument> argumentsFor(const Table& procedure, const SQLParamListB*);

}  // namespace vr::sql
