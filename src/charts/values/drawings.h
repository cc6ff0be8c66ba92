// What a report keeps for each drawing of its charts and maps, and how a page finds it. Both stores belong to
// the data source manager: GetObjectInstanceManager, GetGridManager.
#pragma once
#include "charts/values/analysis_grid.h"
#include "charts/values/object_instance.h"
#include "report/needs/charts.h"

namespace vr {

class DSRecordReader;

class DSObjectInstanceManager : public DrawingStore {
 public:
  // The object's drawing for the groups of the reader's current record. Made if there is none.
  virtual ErrorCode GetInstance(DSRecordReader&, RDAnalysisObject&, Ref<DSObjectInstance>&) = 0;
};

class DSGridManager : public DrawingStore {
 public:
  // The numbers of that drawing. Null where there are none.
  virtual ErrorCode GetGrid(DSRecordReader&, const RDAnalysisObject&, Ref<DSAnalysisGrid>&) = 0;
};

}  // namespace vr
