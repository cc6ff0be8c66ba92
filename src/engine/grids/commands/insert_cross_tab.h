#pragma once
#include "engine/grids/cross_tab_description.h"
#include "report/commands/objects/insert_object.h"

namespace vr {

// The cross-tab is as large as its rows and columns need it.
class InsertCrossTabCommand : public InsertObjectCommand {
 public:
  InsertCrossTabCommand(RDReportDocument&, const VCrossTabDescription&, const RDSection&, const Rect&);
  ErrorCode Check() override { return failure_; }

 private:
  ErrorCode BuildObject(RDSection&, Rect&, std::unique_ptr<RDReportObject>&) override;

  CrossTabDescription description_;
  ErrorCode failure_ = 0;  // of the description's copy
};

}  // namespace vr
