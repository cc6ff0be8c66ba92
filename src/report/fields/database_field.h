// A column of one of the report's tables. While the field is used or held, the database definition knows of
// it and reads the column; only then does it have a handle.
//
//   115 { 114 { 113 } column }
//   116 { 115 names, codes, levels }              of a cube
//   117 { 116 generation, dimension field }       of a cube in a cross-tab
#pragma once
#include "database/access/table_info.h"
#include "report/fields/field_definition.h"
#include "report/needs/olap.h"

namespace vr {

class DBDatabaseDefinition;

class RDDatabaseFieldDefinition : public RDFieldDefinition {
 public:
  static constexpr FieldKind kKind = FieldKind::Database;
  // Makes an empty field, to be filled by reading.
  explicit RDDatabaseFieldDefinition(RDFieldManagerBase* owner = nullptr);
  RDDatabaseFieldDefinition(RDFieldManagerBase* owner, DBDatabaseDefinition&, DBFieldHandle);
  ~RDDatabaseFieldDefinition() override;
  // Makes a field of the class that the next record's tag names, and reads it.
  static ErrorCode CreateFromTSLV(QMTSLVStream&, RDFieldManager&, DeferredFieldReferences*,
                                  std::unique_ptr<RDFieldDefinition>&);

  FieldKind GetStorageKind() const final { return kKind; }
  DBDatabaseDefinition* GetDatabaseDefinition() const { return database_; }
  DBFieldHandle GetFieldHandle() const { return handle_; }
  ErrorCode GetColumn(DBColumnInfo&) const;
  const std::string& GetTableAlias() const { return tableAlias_; }
  void SetTableAlias(std::string);  // Updates the owner's index of names too.

  ErrorCode UpdateValueType() override;
  EvaluationLevel GetEvaluationLevel() const final {
    return early_ ? EvaluationLevel::BeforeReading : EvaluationLevel::WhileReading;
  }
  void AddUse() final;
  void ReleaseUse() final;
  void AddHold() final;
  void ReleaseHold() final;
  std::string GetFormulaName() const final;
  std::string GetDatabaseDescription() const final;
  bool RestsOnSingleUseDatabaseField() const final { return GetUseCount() < 2; }

  ErrorCode WriteEmbeddedDescription(QMArchive&) const final;
  ErrorCode SerializeEx(QMArchive&) override;

 protected:
  ErrorCode transferRecord(FieldRecordSink&) override;
  ErrorCode describeKind(QMTSLVStream&, uint8_t& flags) const override;

 private:
  ErrorCode findColumn(DBFieldHandle&) const;  // Without a handle, the column is found by its name.
  void countColumn(CountedAs);
  void releaseColumn(CountedAs);
  ErrorCode readColumn(FieldSink&);

  DBDatabaseDefinition* database_ = nullptr;
  DBFieldHandle handle_ = kNoFieldHandle;
  std::string tableAlias_;
  bool early_ = false;    // DBColumnInfo::early: its value is known before records are read.
  bool counted_[2] = {};  // For each CountedAs, whether the database definition was told.
};

// A dimension of a cube, with the members that are selected of it.
class RDOLAPDatabaseFieldDefinition : public RDDatabaseFieldDefinition {
 public:
  using RDDatabaseFieldDefinition::RDDatabaseFieldDefinition;
  bool IsOlapField() const final { return true; }
  bool IsColumnPropertySet() const;  // Whether the driver calls the column a dimension.
  bool IsColumnPropertyClear() const { return !IsColumnPropertySet(); }

  const std::vector<OlapMember>& GetMembers() const { return members_; }  // Also called CopyMemberListsOut.
  // Answers false for one generation: the field of its dimension has the selection.
  virtual bool SetMemberLists(std::vector<OlapMember>);
  // Whether it selects more than ancestors (olapCode::AncestorAtGeneration). Nothing here calls it.
  bool HasSpecialMemberCodes() const;
  // Selects the topmost member if nothing is selected, and answers whether it did. Only tests call it.
  bool SelectDefaultMember();
  virtual void HandOverSelection(OlapSelection&);  // for the next read of the cube
  void LoadBackSelection(OlapSelection&);          // Takes that selection for its own. Only tests call it.
  // The whole dimension has the generation 0, and refuses another.
  virtual uint16_t GetGeneration() const { return 0; }
  virtual bool SetGeneration(uint16_t) { return false; }
  virtual std::string GetNameWithoutGeneration() const { return GetShortName(); }

  ErrorCode SerializeEx(QMArchive&) override;

 protected:
  ErrorCode transferRecord(FieldRecordSink&) override;

  std::vector<OlapMember> members_;
};

// One generation of a dimension.
class RDOLAPCrossTabFieldDefinition : public RDOLAPDatabaseFieldDefinition {
 public:
  using RDOLAPDatabaseFieldDefinition::RDOLAPDatabaseFieldDefinition;
  bool SetMemberLists(std::vector<OlapMember>) override { return false; }
  uint16_t GetGeneration() const override { return generation_; }
  bool SetGeneration(uint16_t) override;
  void TakeGenerationFrom(const std::string& column);     // "Region, Gen 2"
  std::string GetNameWithoutGeneration() const override;  // Also called GetBaseName.
  RDOLAPDatabaseFieldDefinition* GetDimensionField();     // looked up when it is first asked for
  bool UsesDimension(const RDFieldDefinition& field) const { return dimensionField_.get() == &field; }
  // Makes its members of those that are selected of the dimension. False: there is no field of the dimension.
  bool AdaptSelectionToGeneration();
  void HandOverAdaptedSelection(OlapSelection&);  // Adapts it first. Use it in place of HandOverSelection.

  ErrorCode ResolveFieldReferences(std::span<const DeferredFieldReference>) override;
  ErrorCode SerializeEx(QMArchive&) override;

 private:
  ErrorCode transferRecord(FieldRecordSink&) override;
  ErrorCode setDimensionField(RDFieldDefinition*);

  uint16_t generation_ = 0;
  FieldReferenceTo<RDOLAPDatabaseFieldDefinition> dimensionField_;
};

}  // namespace vr
