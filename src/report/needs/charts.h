// What the report model asks of charts and maps. Report objects of these kinds derive from this class too.
#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "framework/base/error.h"
#include "framework/base/object.h"

namespace vr {

class DSChartInterface;
class DSDataSourceBase;
class FieldCollector;
class QMArchive;
class QMTSLVStream;
class RDFieldDefinition;
class RDReportDocument;
class RDReportObject;

class AnalysisContents {
 public:
  // Answers the condition fields that must be numeric.
  virtual std::vector<RDFieldDefinition*> GetNumericConditionFields() const = 0;
  virtual void CollectValueGridFields(FieldCollector&) const = 0;
  virtual const RDReportObject* GetShownGrid() const = 0;  // Answers null if it shows no grid's values.
  virtual void UpdateStyleFromData() = 0;                  // Does nothing for a map.
  // What the chart or map keeps for each of its instances. Reading replaces it.
  virtual ErrorCode SaveInstances(QMArchive&) const = 0;
  virtual ErrorCode LoadInstances(QMArchive&) = 0;
  // Which data the chart or map shows, and the titles of a chart. Reading replaces them.
  virtual ErrorCode StoreData(QMArchive&) const = 0;
  virtual ErrorCode LoadData(QMArchive&) = 0;
  // What undo keeps besides the clipboard form: for each summary the group of which its percentage was first
  // taken, or -1.
  virtual std::vector<int16_t> GetPercentageLevels() const { return {}; }
  virtual void SetPercentageLevels(const std::vector<int16_t>&) {}
  virtual int32_t GetDataKind() const = 0;  // 0 details, 1 groups, 2 a cross-tab, 3 an OLAP grid
  // Removes the values and conditions that use the field. The field may be deleted with its last use. Answers
  // false if nothing is left that a page could show.
  virtual bool RemoveField(const RDFieldDefinition*) { return false; }
  // What it has drawn does not suit the report any more: the first is for other values, the second for other
  // groups.
  virtual ErrorCode DiscardValues() = 0;
  virtual ErrorCode DiscardLayout() = 0;

 protected:
  ~AnalysisContents() = default;
};

// What a report keeps for each drawing of a chart or a map. There are two stores: DSObjectInstanceManager has
// what is special about the drawing, DSGridManager its numbers.
class DrawingStore : public QMObject {
 public:
  virtual ErrorCode LoadTSLV(QMTSLVStream&) = 0;  // Reads what SaveTSLV wrote, into an empty store.

  // ---- Of one object
  virtual void Discard(const RDReportObject&) = 0;
  virtual void Refresh(const RDReportObject&) = 0;  // Drops only what follows from its data.
  virtual ErrorCode SaveOfObject(QMArchive&, const RDReportObject&) = 0;
  virtual ErrorCode LoadOfObject(QMArchive&, RDReportObject&) = 0;  // Replaces what there is of the object.

  // ---- Of one data source. When that changes or ends, the store finds out by itself.
  virtual void Refresh(const DSDataSourceBase&) = 0;
};

// Leads from a report's charts to the engine that draws them. It is there before the engine is loaded:
// without one a message is shown, while windows go on drawing.
void createChartInterface(std::shared_ptr<DSChartInterface>&);

void registerChartClasses();  // Makes their classes known to archives. Called once, at start.
void registerMapClasses();
void DeleteMapRenderer();  // The next map that is drawn makes a new one.

// Tells the report from all others that this process opens, also from a later one at the same address.
uint64_t GetReportNumber(const RDReportDocument&);

std::unique_ptr<DrawingStore> createObjectInstanceManager(RDReportDocument&);
std::unique_ptr<DrawingStore> createGridManager(RDReportDocument&);

}  // namespace vr
