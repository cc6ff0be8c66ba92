// How values of the main report reach a subreport: each link feeds one of its parameters, and may name the
// field of the subreport that is compared with it.
//
//   260 { 259 { count } }   262 { parameter number, main field, no subreport field, [kind, index] } ...   261
#pragma once
#include <optional>
#include <string>

#include "framework/base/error.h"
#include "framework/base/object.h"
#include "model/enums.h"
#include "report/fields/field_reference.h"
#include "values/field_type.h"

namespace vr {

class FieldSink;
class RDFieldDefinition;
class RDFieldManager;
class RDPromptingVarFieldDefinition;
class RDReportDefinition;
class RDReportDocument;
class RDSubreportObject;

// Whether a link has made the parameter. Users' own parameters are fed as they are, and nothing is selected
// by them.
bool IsMadeForLink(const RDPromptingVarFieldDefinition&);
inline constexpr int16_t kMadeForLink = 1;  // ParameterSettings::optionFlag

// Whether a parameter of that type takes the values of a field: those of its own type, texts, and numbers.
bool CanFeedParameter(FieldType field, FieldType parameter);

class RDPromptingVarLinkItem : public QMAssociationItem {
 public:
  RDPromptingVarLinkItem();
  RDPromptingVarLinkItem(RDPromptingVarFieldDefinition*, RDFieldDefinition* mainReportField,
                         RDFieldDefinition* subreportField);
  ~RDPromptingVarLinkItem() override;

  RDPromptingVarFieldDefinition* GetParameterField() const;
  RDFieldDefinition* GetMainReportField() const;
  RDFieldDefinition* GetSubreportField() const;
  void SetParameterField(RDPromptingVarFieldDefinition*);
  void SetMainReportField(RDFieldDefinition*);
  void SetSubreportField(RDFieldDefinition*);
  uint16_t GetParameterNumber() const;  // Also called GetFieldKind.
  bool IsComplete() const;
  bool RefersTo(const void* parameterNumber) const override;  // Also called Matches.
  void Resolve(RDReportDocument& subreport);                  // Finds its fields there, after loading.
  // Lets the parameter take several values or ranges where the main report's parameter does.
  void FitParameter();
  void GiveParameterBack();  // A user's own one takes again what it took before. For links that go.
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode Load(QMTSLVStream&);  // The subreport's two fields are found only by Resolve.
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  RDFieldDefinition* findSubreportFieldByName(RDFieldManager&) const;
  ErrorCode readSubreportFieldPlace(FieldSink&);

  FieldReference mainField_{this}, subreportField_{this, CountedAs::Hold};
  FieldReferenceTo<RDPromptingVarFieldDefinition> parameter_{this, CountedAs::Hold};
  uint16_t parameterNumber_ = 0;  // as they were read
  int16_t subreportFieldKind_ = -1;
  uint16_t subreportFieldIndex_ = 0;

  // What the parameter takes by itself, and what FitParameter has made of it.
  struct Capacity {
    bool severalValues = false;
    VRDiscreteOrRangeKind kind = vrDiscreteValue;
    bool operator==(const Capacity&) const = default;
  };
  static Capacity capacityOf(const RDPromptingVarFieldDefinition&);
  void setCapacity(const Capacity&);
  Capacity ownCapacity_;
  std::optional<Capacity> fittedCapacity_;
};

class RDPromptingVarLinkObject : public QMObject {
 public:
  const QMOwnerArray<RDPromptingVarLinkItem>& GetLinks() const { return links_; }
  void AddLink(RDPromptingVarFieldDefinition*, RDFieldDefinition* mainReportField,
               RDFieldDefinition* subreportField);
  void RemoveLinkAt(RDPromptingVarLinkItem*);
  RDPromptingVarLinkItem* FindLink(uint16_t parameterNumber) const;
  bool IsValid() const;  // True if it was pruned since the last edit, and all links are complete.
  void PruneIncompleteLinks();
  void ResolveLinks(RDReportDocument& subreport);
  ErrorCode SerializeEx(QMArchive&) override;

 protected:
  QMOwnerArray<RDPromptingVarLinkItem> links_;

 private:
  bool pruned_ = true;
};

class RDSubreportPromptingVarLinkObject : public RDPromptingVarLinkObject {
 public:
  static ErrorCode Load(QMTSLVStream&, std::unique_ptr<RDSubreportPromptingVarLinkObject>&);
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode SerializeEx(QMArchive&) override;
};

// What tells links apart. Undo gives the same again.
std::string DescribeSubreportLinks(const RDSubreportObject&);
// Tells the report around the object of other links. The records that the subreport has were selected by
// those from `before`, so it reads anew.
void OnSubreportLinksChanged(const RDSubreportObject&, const std::string& before);

// ---- Over all subreports of a report
RDSubreportPromptingVarLinkObject* FindSubreportLinks(const RDReportDefinition&,
                                                      const RDReportDocument&);  // may be null
// Adds a copy of the link. If there is one to the same parameter, that takes its subreport field. Without
// `add` the link to that parameter goes.
void SetSubreportLink(RDReportDefinition&, const RDPromptingVarLinkItem&, bool add, RDSubreportObject&);
bool AreSubreportLinksValid(const RDReportDefinition&);  // IsValid of all links
ErrorCode CheckSubreportLinks(RDReportDefinition&);      // Drops the incomplete ones, so that they are valid.
void UpdateSubreportLinks(RDReportDefinition&);          // Resolves them all.
// Whether a subreport uses more or fewer parameters than its parent has links for. With `onlyUnlinked`,
// parameters that were made for links do not count, unless they are the database's. Nobody calls it.
bool ParameterCountDiffers(const RDReportDefinition&, bool onlyUnlinked);

}  // namespace vr
