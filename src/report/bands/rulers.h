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
  // The caller gives it its position.
  RDGuideline& CreateGuideline(int32_t index = -1);
  RDGuideline* GetGuideline(int32_t index) const;  // Answers null if the index is outside the list.
  bool DeleteGuideline(const RDGuideline*);

  // Guidelines by their position on the ruler; null if there is no such guideline. One at 0 or before that is
  // never the last, which tells how much of the ruler is in use.
  RDGuideline* GetFirstGuideline() const;
  RDGuideline* GetLastGuideline() const;
  RDGuideline* GetPreviousGuideline(int32_t position) const;
  RDGuideline* GetNextGuideline(int32_t position) const;
  RDGuideline* GetGuidelineByOrder(int32_t n) const;  // from 0; outside the list it is the first or the last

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
  // Puts a new one below the guideline that comes before it in this order, at the distance that both need for
  // their objects. A negative order puts it after the last.
  RDHorizontalGuideline& InsertGuideline(int32_t order);
  // Puts a new one at the position. With `attach` it keeps that distance from the guideline above.
  RDHorizontalGuideline& AddGuideline(int32_t position, bool attach);
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  friend class RDSection;  // A section takes over the ruler that it reads from an archive.
  RDSection* section_;
};

}  // namespace vr
