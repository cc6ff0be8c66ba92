// A subreport object for one record of the report around it. In its place, a page of the subreport fills its
// frame, and goes on in a new frame on the next page. So do the columns of a wide grid in it, on the sheets
// to the right. One on demand shows only a caption, and what a viewer needs to open it.
#pragma once
#include "output/formatting/formatted_page.h"
#include "output/formatting/objects/lines_object.h"
#include "output/formatting/objects/page_content_writer.h"
#include "report/sources/data_source_base.h"

namespace vr {

class RDSubreportObject;

// What a viewer asks of either kind.
ErrorCode describeSubreport(const PFFormattedObject&, DrillDownInfo&);
ErrorCode openSubreport(const PFFormattedObject&, const DSDataSourceParameters* linked,
                        FLVariableValueSet* sharedAtStart, const DSReportParameters& parent,
                        DSDataSourceBase*&, Ref<DSReportParameters>&);

// What a page shows in place of a subreport on demand: the subreport's name without a formula.
ErrorCode evaluateOnDemandCaption(const RDSubreportObject&, const FormulaContext&, std::string& caption);
// What the tab of its own view shows: empty without a formula.
ErrorCode evaluateTabCaption(const RDSubreportObject&, const FormulaContext&, std::string& caption);

template <class Object>
class OfSubreport : public Object {
 public:
  bool IsSimpleObject() const override { return false; }
  bool IsNotSubreport() const override { return false; }
  bool HasDrillDownPath() const override { return true; }
  void Hide() { hidden_ = true; }
  bool IsVisible() const override { return !hidden_ && Object::IsVisible(); }
  ErrorCode GetDrillDownInfo(const DSReportParameters&, Point, DrillDownInfo& info) const override {
    return describeSubreport(*this, info);
  }
  ErrorCode GetDrillDownParameters(const DSReportParameters& parent, DSDataSourceBase*& source,
                                   Ref<DSReportParameters>& parameters) const override {
    return openSubreport(*this, linked_.get(), sharedAtStart_.get(), parent, source, parameters);
  }

 protected:
  using Object::Object;

  // What the links gave when the page was made: one that counts would answer otherwise later.
  std::unique_ptr<DSDataSourceParameters> linked_;
  // The shared variables with which the subreport begins, also in a view of its own. Null if there are none.
  Ref<FLVariableValueSet> sharedAtStart_;

 private:
  bool hidden_ = false;
};

class PFFormattedSubreportObject : public OfSubreport<PFFormattedObject>,
                                   public SubreportOnPage,
                                   public Pooled<PFFormattedSubreportObject> {
 public:
  explicit PFFormattedSubreportObject(RDSubreportObject&, PFFormattedSection* = nullptr);

  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  ErrorCode Split(bool& kept, SplitRequest&) override;
  std::vector<std::unique_ptr<PFFormattedObject>> TakeFurtherPieces() override;
  bool WidensPage() const override { return isFurther_; }
  void DrawContent(QMDrawContext&, const Rect& clip, Point offset) override;
  std::vector<const PFFormattedObject*> ListObjectsWithin() const override;

  RDReportDefinition& GetSubreportOnPage() const override;
  PFFormattedPage* GetPageOfSubreport() const override { return page_.get(); }
  bool IsDeferred() const override;
  bool CanUsePlaceholder() const override;
  bool WritesAsPlaceholder() const override;
  ErrorCode LoadValue() override;
  void UnloadValue() override;
  void RegisterResources(PageContentWriter&) override;
  ErrorCode Save(PageContentWriter&, Point offset) override;

 private:
  RDSubreportObject& subreport() const;
  ErrorCode format(const FormatRequest&);
  ErrorCode formatPage(const FormatRequest&, DSDataSourceBase&);
  int32_t roomOnPage(const FormatRequest&) const;
  int32_t roomUpTo(int32_t right) const;
  int32_t mostWidth(const FormatRequest&) const;
  FurtherSheets roomOnFurtherSheets(const FormatRequest&) const;

  std::string tabCaption_;
  std::shared_ptr<const RDFontColourInstance> fontColour_;
  DataSourceUse source_;  // The page points at it.
  Ref<PFFormattedPage> page_;
  std::map<int32_t, Ref<PFFormattedPage>> further_;  // until they are taken, by their left edges
  bool isFurther_ = false;
};

class PFFormattedSubreportCaption : public OfSubreport<PFFormattedLinesObject>,
                                    public Pooled<PFFormattedSubreportCaption> {
 public:
  explicit PFFormattedSubreportCaption(RDSubreportObject&, PFFormattedSection* = nullptr);

  ErrorCode Format(bool& dropped, const FormatRequest&) override;
  void RegisterResources(PageContentWriter&) override;

 private:
  RDSubreportObject& subreport() const;
  ErrorCode format(const FormatRequest&);
  void describeRest(PFSplitState&) const override;
  ErrorCode save(PageContentWriter&, Point offset, std::optional<CellPlace>) const override;
  std::string textOnPage() const;

  std::string caption_, tabCaption_;
  std::shared_ptr<const RDFontColourInstance> fontColour_;
};

}  // namespace vr
