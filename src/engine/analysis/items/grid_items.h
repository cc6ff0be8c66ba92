// The groups of a cross-tab as they were when records were read, and what charts and maps were drawn from.
//
//   32 { cross-tab, area pair, rows, columns }   25 { count } rows 26   25 { count } columns 26   33
//   80 { group, string conditions, data kind, section, object, area pair, snapshot kind }   snapshot   81
//
// Objects, pairs and sections are stored by their places in the report.
#pragma once
#include "engine/analysis/items/association_item.h"
#include "engine/analysis/items/group_snapshot.h"
#include "engine/analysis/items/value_grid_snapshot.h"

namespace vr {

class RDAreaPair;
class RDReportObject;

class DSPlacedObjectItem : public QMAssociationItem {
 public:
  ~DSPlacedObjectItem() override { follow(nullptr); }
  bool RefersTo(const void* object) const override { return object == object_; }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 protected:
  void follow(RDReportObject*);

  RDReportObject* object_ = nullptr;
  const RDAreaPair* areaPair_ = nullptr;  // Where the object lay. It may have gone.
  uint16_t groupNumber_ = 0;              // the pair's own, which changes when groups change places
};

class DSCrossTabAssociationItem : public DSPlacedObjectItem {
 public:
  explicit DSCrossTabAssociationItem(RDReportObject* crossTab = nullptr);  // one that has CrossTabContents
  bool IsChanged(RDReportObject& crossTab, const ChangedFormulas&) const;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);           // into a new item
  ErrorCode SerializeEx(QMArchive&) override;  // The older form is not known: error::crossTabItemNotLoaded.

 private:
  ItemList<DSGroupOptionsSnapshot> rows_, columns_;
  std::vector<FieldReference> rankings_;  // Rows know the summary that ranks them only by its place.
};

class DSAnalysisObjectAssociationItem : public DSPlacedObjectItem {
 public:
  // Makes the item of an object that has AnalysisContents. An object that shows no data gets none.
  static ErrorCode Create(RDReportObject&, std::unique_ptr<DSAnalysisObjectAssociationItem>&);
  DSAnalysisObjectAssociationItem() = default;  // Makes an empty item, to be filled by reading.

  // What DSValueGridSnapshot::IsChanged and IsLayoutChanged say.
  struct Difference {
    bool data = false, layout = false;  // at most one is set, unless the object has been replaced or moved
  };
  Difference IsChanged(RDReportObject&, const ChangedFormulas&) const;
  ErrorCode DiscardDetails() const;  // Call it when the records stand in another order.
  // Whether texts form its groups, so that it changes when texts compare otherwise.
  bool HasStringConditions() const { return stringConditions_; }

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);  // into a new item

 private:
  int32_t dataKind_ = 0;
  bool stringConditions_ = false;
  std::unique_ptr<DSValueGridSnapshot> snapshot_;
};

}  // namespace vr
