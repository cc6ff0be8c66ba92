// The command that inserts a cross-tab, and what it shares with that for OLAP grids.
#pragma once
#include "engine/grids/cross_tab_description.h"
#include "report/commands/objects/insert_object.h"

namespace vr {

// Inserts a grid, which is as large as its rows and columns need it.
class InsertGridCommand : public InsertObjectCommand {
 protected:
  using InsertObjectCommand::InsertObjectCommand;
  // The formats in its style are those of its first rows, columns and cells.
  virtual ErrorCode MakeGrid(RDSection&, std::unique_ptr<RDReportObject>&) = 0;

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;
};

class InsertCrossTabCommand : public InsertGridCommand {
 public:
  InsertCrossTabCommand(RDReportDocument&, const VCrossTabDescription&, const RDSection&, const Rect&);
  ErrorCode Check() override { return failure_; }

 private:
  ErrorCode MakeGrid(RDSection&, std::unique_ptr<RDReportObject>&) override;

  CrossTabDescription description_;
  ErrorCode failure_ = 0;  // of the description's copy
};

}  // namespace vr
