// The data sources of one report, and their saved data.
#pragma once
#include "framework/error.h"
#include "framework/object.h"

namespace vr {

class RDReportDocument;

class DSDataSourceManager : public QMObject {
 public:
  explicit DSDataSourceManager(RDReportDocument&);
  ~DSDataSourceManager() override;

  void DiscardSavedData(bool withSubreports);
  void MarkSavedDataStale();
  void InvalidateNodeLists();
  uint16_t GetLowestTotalsLevel();

 private:
  RDReportDocument& document_;
};

}  // namespace vr
