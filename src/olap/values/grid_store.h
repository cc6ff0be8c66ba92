// The values of a report's OLAP grids, so that its pages, exports and charts ask the cube once for each
// member of a slice. They are saved with the report's data, and then need no cube:
//
//   107 { format: 0 without values, 1536 imploded, 2048 plain; [stream, its length] }
//   stream "OlapGridStream"   see value_cache.h
#pragma once
#include "olap/values/value_cache.h"
#include "report/needs/olap.h"

namespace vr {

class OlapGridStore final : public OlapGridValues {
 public:
  explicit OlapGridStore(RDReportDocument& document) : document_(document), cache_(document) {}
  ~OlapGridStore() override;

  // The values for the slices at the reader's record. Null if they are not here and not to be read from the
  // cube. Answers the errors of ReadOlapGrid and of the fields that tell the members of slices.
  enum class WhenMissing : uint8_t { ReadCube, GiveNull };
  ErrorCode GetGridData(DSRecordReader&, RDOlapGridObject&, Ref<DSOLAPGrid>&,
                        WhenMissing = WhenMissing::ReadCube);
  void InvalidateObject(RDOlapGridObject&);  // It shows something else now, or goes.
  void Reset() override;
  ErrorCode OpenCubes() override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  // All answer error::sourceDataTransferFailed with the cause. What could not be read is forgotten.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  ErrorCode LoadArchive(QMArchive&) override;

 private:
  void watch(RDOlapGridObject&);
  ErrorCode readStream(uint16_t format, uint32_t id);

  RDReportDocument& document_;
  SpilledValueCache cache_;
  std::vector<RDOlapGridObject*> watched_;  // those that were asked for here
};

}  // namespace vr
