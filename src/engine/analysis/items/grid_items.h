// The groups of a cross-tab as they were when records were read, and what charts and maps were drawn from.
//
//   32 { cross-tab, area pair, rows, columns }   25 { count } rows 26   25 { count } columns 26   33
//   80 { group, string conditions, data kind, section, object, area pair, snapshot kind }   snapshot   81
#pragma once
#include "engine/analysis/items/group_snapshot.h"

namespace vr {

class RDAreaPair;
class RDReportObject;

class DSCrossTabAssociationItem : public QMAssociationItem {
 public:
  explicit DSCrossTabAssociationItem(RDReportObject* crossTab = nullptr);  // one that has CrossTabContents
  ~DSCrossTabAssociationItem() override;
  bool IsChanged(RDReportObject& crossTab, const ChangedFormulas&) const;
  bool RefersTo(const void* crossTab) const override { return crossTab == crossTab_; }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);

 private:
  RDReportObject* crossTab_;
  RDAreaPair* areaPair_ = nullptr;
  std::vector<std::unique_ptr<DSGroupOptionsSnapshot>> rows_, columns_;
};

// A chart or map. What it remembers of the object's values is not built until there are such objects.
class DSAnalysisObjectAssociationItem : public QMAssociationItem {
 public:
  static ErrorCode Create(RDReportObject&, std::unique_ptr<DSAnalysisObjectAssociationItem>&);
  ~DSAnalysisObjectAssociationItem() override;
  struct Difference {
    bool data = false, layout = false;
  };
  Difference IsChanged(RDReportObject&, const ChangedFormulas&) const;
  bool RefersTo(const void* object) const override { return object == object_; }
  bool IsDetailOfReadValues() const;  // It shows details, whose values are all known while reading.
  bool HasStringConditions() const { return stringConditions_; }
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&);

 private:
  RDReportObject* object_ = nullptr;
  bool stringConditions_ = false;
};

}  // namespace vr
