// What a chart or a map shows, and how. Its object, its instances and undo share it.
//
//   284 { level, kind, serial id }   the value grid's records   285
#pragma once
#include <optional>

#include "charts/data/value_grid_definition.h"
#include "framework/base/ref.h"

namespace vr {

class RDAnalysisObjectDefinition : public QMObject, public RefCounted {
 public:
  RDReportDefinition* GetReportDefinition() const { return report_; }

  // ---- The data; null if they could not be read
  RDValueGridDefinitionBase* GetValueGridDefinition() const { return valueGrid_.get(); }
  void SetValueGridDefinition(std::unique_ptr<RDValueGridDefinitionBase>);
  std::optional<ValueGridKind> GetDataKind() const;
  bool HasData(ValueGridKind kind) const { return GetDataKind() == kind; }
  // The definition's conditions are numbered after this.
  uint16_t GetSerialId() const { return serialId_; }
  // For one that comes back. A copy of one that is still in the report keeps the number that it has.
  void SetSerialId(uint16_t);

  virtual void GetUsedFields(FieldCollector&, FieldWalk) const;
  virtual ErrorCode ResolveAfterLoad();

  // ---- Stored forms. A class that adds records writes its own around these, and tells which comes first.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  virtual uint16_t GetFirstTag() const;
  virtual ErrorCode LoadTSLVBody(QMTSLVStream&);  // Reads what follows the header of that record.
  virtual ErrorCode StoreToArchive(QMArchive&);
  virtual ErrorCode LoadFromArchive(QMArchive&, RDSection*);

 protected:
  explicit RDAnalysisObjectDefinition(RDReportDefinition* report,
                                      std::unique_ptr<RDValueGridDefinitionBase> = nullptr);
  ~RDAnalysisObjectDefinition() override;

  // Finds the first record too.
  ErrorCode LoadTSLV(QMTSLVStream&);

  RDReportDefinition* report_;  // null only for one that an older report's archive makes

 private:
  std::unique_ptr<RDValueGridDefinitionBase> valueGrid_;
  uint16_t serialId_;
};

}  // namespace vr
