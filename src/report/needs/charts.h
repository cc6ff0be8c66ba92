// What the report model asks of charts and maps. Report objects of these kinds derive from this class too.
#pragma once
#include <cstdint>
#include <vector>

#include "framework/base/error.h"

namespace vr {

class FieldCollector;
class QMArchive;
class RDFieldDefinition;
class RDReportObject;

class AnalysisContents {
 public:
  // Answers the condition fields that must be numeric.
  virtual std::vector<RDFieldDefinition*> GetNumericConditionFields() const = 0;
  virtual void CollectValueGridFields(FieldCollector&) const = 0;
  virtual const RDReportObject* GetShownGrid() const = 0;  // Answers null if it shows no grid's values.
  virtual void UpdateStyleFromData() = 0;                  // Does nothing for a map.
  // What it keeps for each of its instances. Reading replaces it.
  virtual ErrorCode SaveInstances(QMArchive&) const = 0;
  virtual ErrorCode LoadInstances(QMArchive&) = 0;
  virtual int32_t GetDataKind() const = 0;  // 0 details, 1 groups, 2 a cross-tab, 3 an OLAP grid
  // What it has drawn does not suit the report any more: neither its values, or only how they are arranged.
  virtual ErrorCode DiscardValues() = 0;
  virtual ErrorCode DiscardLayout() = 0;

 protected:
  ~AnalysisContents() = default;
};

}  // namespace vr
