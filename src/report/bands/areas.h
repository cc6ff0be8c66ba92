// A report is a list of pairs: the page's, the report's, one for each group, and the details. A pair has a
// header and a footer area, an area its sections. The footer of the details stays empty.
//
//   pair    start { its own fields, XML tag }   155   header area   footer area   [group options]   end
//   area    138 { a number, sections, name, XML tag, XML flag }   156   255   sections   139
#pragma once
#include "formula/host.h"
#include "report/bands/section.h"
#include "report/objects/group_options.h"

namespace vr {

class RDArea : public RDNamedObjectWithProxy {
 public:
  RDArea();  // Makes an empty object, to be filled by reading.
  RDArea(RDAreaPair&, bool header);
  ~RDArea() override;

  const RDAreaIdentifier& GetIdentifier() const { return identifier_; }
  RDAreaPair* GetAreaPair() const { return pair_; }
  RDReportDefinition* GetReportDefinition() const;
  QMDocBase* GetDocument() const override;
  void SetGroupNumber(uint16_t);
  const RDSectionOptions& GetOptions() const { return options_; }
  RDSectionOptions& GetOptions() { return options_; }

  // ---- Sections. None of this tells the report definition.
  const QMOwnerArray<RDSection>& GetSections() const { return sections_; }
  RDSection* GetFirstSection() const;  // Null if the area has no section.
  RDSection* GetLastSection() const;
  RDSection& AddSection(std::unique_ptr<RDSection>);
  RDSection& InsertSection(std::unique_ptr<RDSection>, uint16_t index);
  // When one section is left, it hands its page breaks to the area. Answers null if the section is not here.
  std::unique_ptr<RDSection> RemoveSection(RDSection&);
  int32_t IndexOfSection(const RDSection*) const;  // Answers -1 if it is not there.
  RDSection* GetSection(int32_t n) const;          // Counts only the sections that are no underlay.

  bool IsHidden() const;                  // It shows on no page of the report itself, whatever formulas say.
  bool IsDrillDownVisible() const;        // It is not hidden for drill-down, and no formula can hide it so.
  bool IsHiddenForDrillDownOnly() const;  // It is hidden, but a drill-down shows it.
  bool IsMultiColumn() const;
  // The height of its sections, in twips. Where a formula decides, the fixed height takes the area as
  // suppressed and a section as an underlay; the full height takes neither.
  int32_t GetFixedHeight() const;
  int32_t GetFullHeight() const;
  void EnterFormatting();  // This and LeaveFormatting are passed on to all its sections.
  void LeaveFormatting();

  std::string GetDescription() const;
  RDXmlTag& GetXmlTag() { return xmlTag_; }
  const std::string& GetXmlTagName();  // Makes the name if there is none, and registers it.
  bool suppressXmlTags = false;        // Leaves out the tags of the area's sections.

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode ReadTSLV(QMTSLVStream&);
  ErrorCode SerializeEx(QMArchive&) override;
  // Keep the area for undo, without its sections.
  ErrorCode StoreToArchive(QMArchive&);
  ErrorCode LoadFromArchive(QMArchive&);

 protected:
  std::string GetDefaultNamePrefix() const override;
  uint16_t GetNameKind() const override { return 10; }  // no ObjectKind has this number
  Kept<QMProxy> CreateProxy() override;

 private:
  friend class RDAreaPair;
  void placeIn(RDAreaPair&, bool header);
  void placeSections(int32_t from = 0);
  void takePageBreaks(RDSection&);
  int32_t heightOfSections(bool formulasMayUnderlay) const;

  RDAreaIdentifier identifier_;
  RDAreaPair* pair_ = nullptr;
  RDSectionOptions options_;
  int32_t storedValue_ = 0;  // The number in its record. Nobody uses it, and it is written as it was read.
  RDXmlTag xmlTag_;
  QMOwnerArray<RDSection> sections_;
};

// A new pair has a section in each area that it uses. Without a report it is empty, to be filled by reading.
class RDAreaPair : public QMObjectWithDependencies, public FLAreaPair {
 public:
  ~RDAreaPair() override;

  RDReportDefinition* GetReportDefinition() const { return report_; }
  const RDAreaPairIdentifier& GetIdentifier() const { return identifier_; }
  AreaKind GetKind() const { return identifier_.kind; }
  bool IsGroupPair() const { return GetKind() == AreaKind::Group; }
  int16_t GetGroupNumber() const;  // Answers 1 to n for groups, 0 for the report, else -1.
  int32_t GetGroupLevel() const final { return GetGroupNumber(); }
  RDArea& GetHeaderArea() const { return *header_; }
  RDArea& GetFooterArea() const { return *footer_; }
  RDArea& GetArea(bool header) const { return header ? *header_ : *footer_; }

  // The new section is not in the area yet.
  std::unique_ptr<RDSection> CreateSection(bool header, uint16_t index) const;
  // Adding, inserting and removing find area and place by the section's identifier.
  RDSection& AddSection(std::unique_ptr<RDSection>);
  RDSection& InsertSection(std::unique_ptr<RDSection>);
  std::unique_ptr<RDSection> RemoveSection(RDSection&);

  // The first two are true if both areas say so; the footer of the details does not count. The third: both
  // are hidden, but a drill-down shows one.
  bool IsHidden() const;
  bool IsDrillDownVisible() const;
  bool IsHiddenForDrillDownOnly() const;
  bool IsMultiColumn() const;
  // See RDSection::HasMarkedObject. Nothing here calls these two.
  bool HeaderHasMarkedObject() const;
  bool FooterHasMarkedObject() const;
  virtual bool UsesHierarchicalGrouping() const { return false; }
  // False if the older file format cannot hold the pair; then the reason is added to the message.
  bool CheckSaveInOldFormat(std::string& message) const;

  // ---- In the header's sections, then in the footer's
  ErrorCode RefreshObjects();
  RDFieldObject* FindFieldObject(const RDFieldDefinition&) const;
  RDFieldObject* FindSummaryObject(const SummaryOperands&) const;
  RDFieldObject* FindGroupSummaryObject(VRSummaryType, int16_t baseGroup) const;
  RDTextObject* FindTextObjectByText(std::string_view) const;
  void CollectFieldDefinitions(std::vector<RDFieldDefinition*>&) const;
  // Without its sections, a pair uses the fields of its own options. Only groups have a formula for their
  // name.
  virtual void VisitUsedFields(FieldCollector&, FieldWalk, bool withSections,
                               bool withNameFormula = true) const;

  // The three differ for groups only, in how they describe the grouping: as Wording::Long, Short and Middle.
  virtual std::string GetDescription() const { return GetLongDescription(); }
  virtual std::string GetShortDescription() const { return GetLongDescription(); }
  virtual std::string GetLongDescription() const;
  std::string GetAbbreviation() const;
  RDXmlTag& GetXmlTag() { return xmlTag_; }
  const std::string& GetXmlTagName();  // Makes the name if there is none, and registers it.

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  static ErrorCode CreateFromStream(QMTSLVStream&, std::unique_ptr<RDAreaPair>&);
  ErrorCode SerializeEx(QMArchive&) override;

 protected:
  RDAreaPair(RDReportDefinition*, RDAreaPairIdentifier);
  void createAreas();  // The areas have no sections yet.

  // What a kind stores of its own: before the XML tag, after the areas, and last in the older form.
  virtual ErrorCode transferOwnFields(FieldSink&) { return 0; }
  virtual ErrorCode transferOwnRecords(QMTSLVStream&, bool storing) { return 0; }
  virtual ErrorCode readArchivedOwnFields(QMArchive&);

  RDReportDefinition* report_;
  RDAreaPairIdentifier identifier_;

 private:
  ErrorCode readRecords(QMTSLVStream&);

  RDXmlTag xmlTag_;
  std::unique_ptr<RDArea> header_, footer_;
};

class RDPageAreaPair : public RDAreaPair {
 public:
  explicit RDPageAreaPair(RDReportDefinition* report = nullptr) : RDAreaPair(report, {AreaKind::Page}) {}
};

class RDReportAreaPair : public RDAreaPair {
 public:
  explicit RDReportAreaPair(RDReportDefinition* report = nullptr) : RDAreaPair(report, {AreaKind::Report}) {}
};

class RDDetailArea : public RDAreaPair {
 public:
  explicit RDDetailArea(RDReportDefinition* report = nullptr) : RDAreaPair(report, {AreaKind::Detail}) {}
  uint16_t copiesToPrint = 1;

 private:
  ErrorCode transferOwnFields(FieldSink&) override;
  ErrorCode readArchivedOwnFields(QMArchive&) override;
};

class RDGroupAreaPair : public RDAreaPair {
 public:
  // The number counts from 0.
  explicit RDGroupAreaPair(uint16_t groupNumber = 0, RDReportDefinition* = nullptr);
  ~RDGroupAreaPair() override;

  void SetGroupNumber(uint16_t);  // from 0
  const RDGroupOptions& GetGroupOptions() const { return options_; }
  RDGroupOptions& GetGroupOptions() { return options_; }
  void SetGroupCondition(const RDGroupOptions&);  // sends HintGroupConditionChanged
  // Compares the field, the condition (such as "for each month") and the sort direction; with `ignoreOrder`
  // not the direction, with `fieldOnly` the field alone.
  bool IsSameGroupAs(const RDGroupOptions&, bool ignoreOrder, bool fieldOnly) const;
  bool UsesHierarchicalGrouping() const override { return options_.hierarchical; }

  // The summaries that its sections show, or else all that the report has for this group.
  void CollectSummaries(std::vector<RDFieldDefinition*>&, bool fromSections) const;
  void VisitUsedFields(FieldCollector&, FieldWalk, bool withSections,
                       bool withNameFormula = true) const override;
  // Adds the formula of the group's specified order, if the group has one. With `whenCustomOrder` only while
  // RDGroupOptions::HasCustomGroupOrder is true, and without it only while that is false and nobody needs it.
  void VisitGroupFormula(FieldCollector&, bool whenCustomOrder) const;

  std::string GetDescription() const override;
  std::string GetShortDescription() const override;
  std::string GetLongDescription() const override;
  std::string GetGroupTitle() const;
  // Long takes the field's descriptive name, the others the name that formulas use. For dates and some
  // booleans, Long and Middle have parentheses that stay empty: hosts know them so.
  enum class Wording { Long, Middle, Short };
  // Answers a text like ": Orders.Amount - A", to follow the name of the pair or of a section; an empty one
  // if the grouping cannot be described.
  std::string DescribeGrouping(Wording) const;

  // Stores the pair and its areas for undo, without the sections and the group's options.
  ErrorCode StoreToArchive(QMFileBase&) const;
  static ErrorCode LoadFromArchive(QMFileBase&, RDReportDefinition&, std::unique_ptr<RDGroupAreaPair>&);

  bool repeatGroupHeader = false, keepGroupTogether = false;
  int32_t groupIndent = 0;

 private:
  void attachOptions();
  ErrorCode transferOwnFields(FieldSink&) override;
  ErrorCode transferOwnRecords(QMTSLVStream&, bool storing) override;
  ErrorCode readArchivedOwnFields(QMArchive&) override;

  RDGroupOptions options_;
};

}  // namespace vr
