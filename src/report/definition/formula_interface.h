// What the formulas of one report see of it: its fields, groups and alerts, and the records of the reader
// that is attached. Without a reader all values are null.
//
//   276   the variables   277
#pragma once
#include "engine/datasources/record_reader.h"
#include "formula/host.h"

namespace vr {

class RDReportDefinition;

class RDReportFormulaInterface : public FLFormulaInterface {
 public:
  explicit RDReportFormulaInterface(RDReportDefinition* = nullptr);
  ~RDReportFormulaInterface() override;

  DSRecordReader* GetRecordReader() const { return reader_.get(); }
  void SetRecordReader(DSRecordReader*);
  // Attaches a reader, and afterwards the one from before.
  class ReaderScope {
   public:
    ReaderScope(RDReportFormulaInterface& host, DSRecordReader* reader) : host_(host), before_(host.reader_) {
      host_.SetRecordReader(reader);
    }
    ReaderScope(const ReaderScope&) = delete;
    ~ReaderScope() { host_.SetRecordReader(before_.get()); }

   private:
    RDReportFormulaInterface& host_;
    Ref<DSRecordReader> before_;
  };

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode LoadTSLV(QMTSLVStream&, std::unique_ptr<RDReportFormulaInterface>&);
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  RDReportDefinition* report_;
  Ref<DSRecordReader> reader_;
};

}  // namespace vr
