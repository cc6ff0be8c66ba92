// Shows an object of another program.
#pragma once
#include "report/objects/report_object.h"

namespace vr {

class RDOleObject : public RDReportObject {
 public:
  RDOleObject();
  ~RDOleObject() override;
  const ObjectKind& kind() const override { return kOleObjectKind; }

  static bool CanCreateFromData(const DataObject&);
  static ErrorCode CreateFromData(const DataObject&, RDSection*, std::unique_ptr<RDReportObject>&);
};

}  // namespace vr
