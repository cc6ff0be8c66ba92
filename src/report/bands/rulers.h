// Rulers own guidelines: the report's horizontal one those that stand upright, each section's vertical one
// those that lie in it.
//
//   264 { 263 { count } }   guidelines   265       horizontal
//   266 { 263 { count } }   guidelines   267       vertical
#pragma once
#include "report/objects/guideline.h"

namespace vr {

class RDRulerDefinition : public QMObject {
 public:
  virtual RDReportDefinition* GetReportDefinition() const = 0;
  virtual RDSection* GetSection() const { return nullptr; }
  virtual bool IsHorizontal() const { return false; }
  virtual bool IsVertical() const { return false; }

  const QMOwnerArray<RDGuideline>& GetGuidelines() const { return guidelines_; }
  // Makes a guideline of the ruler's direction at the index, or at the end if the index is outside the list.
  RDGuideline& CreateGuideline(int32_t index = -1);
  RDGuideline* GetGuideline(int32_t index) const;  // Answers null if the index is outside the list.
  bool DeleteGuideline(const RDGuideline*);

  // Guidelines by their position on the ruler; null if there is no such guideline.
  RDGuideline* GetFirstGuideline() const;
  RDGuideline* GetLastGuideline() const;
  RDGuideline* GetPreviousGuideline(int32_t position) const;
  RDGuideline* GetNextGuideline(int32_t position) const;
  RDGuideline* GetGuidelineByOrder(int32_t n) const;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode SerializeEx(QMArchive&) override;
  ErrorCode StoreToMemory(QMArchive&) const;
  ErrorCode LoadFromMemory(QMArchive&);

 private:
  QMOwnerArray<RDGuideline> guidelines_;
};

class RDHorizontalRulerDefinition : public RDRulerDefinition {
 public:
  explicit RDHorizontalRulerDefinition(RDReportDefinition* report = nullptr) : report_(report) {}
  RDReportDefinition* GetReportDefinition() const override { return report_; }
  bool IsHorizontal() const override { return true; }
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  RDReportDefinition* report_;
};

class RDVerticalRulerDefinition : public RDRulerDefinition {
 public:
  explicit RDVerticalRulerDefinition(RDSection* section = nullptr) : section_(section) {}
  RDReportDefinition* GetReportDefinition() const override;
  RDSection* GetSection() const override { return section_; }
  bool IsVertical() const override { return true; }
  RDHorizontalGuideline& InsertGuideline(int32_t order);  // A negative order puts it after the last.
  // With `attach` it gets the distance from the guideline above that both need for their objects.
  RDHorizontalGuideline& AddGuideline(int32_t position, bool attach);
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  friend class RDSection;  // A section takes over the ruler that it reads from an archive.
  RDSection* section_;
};

}  // namespace vr
