// Attaching and deleting indexes, for the dialogs that describe and choose tables.
#pragma once
#include "designer/linking/link_set.h"

namespace vr {

// Attaches indexes to a report's tables while no link diagram is open. It deletes none.
class TableLinkSet {
 public:
  explicit TableLinkSet(LinkContext& context) : context_(context) {}
  virtual ~TableLinkSet() = default;

  bool CanAttachIndexTo(std::string_view table);
  bool CanAttachIndex() { return CanAttachIndexTo(currentName_); }
  // Whether an index was attached.
  virtual bool AttachIndexTo(CWnd* owner, std::string_view table);
  virtual bool AttachIndex(CWnd* owner) { return AttachIndexTo(owner, currentName_); }
  virtual bool CanDeleteIndex(uint16_t index) { return false; }
  virtual bool DeleteIndex(uint16_t index) { return false; }

 protected:
  LinkContext& context_;
  std::string currentName_;  // of the table that is described; empty for none
};

// The same while the diagram is open: its links follow, and what they use stays.
class VLinkDiagramIndexService final : public TableLinkSet {
 public:
  explicit VLinkDiagramIndexService(LinkSet&, LinkBox* described = nullptr);

  void SetBox(LinkBox*);
  void SetCurrentTable(DBTableItemBase*);  // The diagram may have no box for it.
  void ClearCurrentTable() { SetCurrentTable(nullptr); }

  bool AttachIndexTo(CWnd* owner, std::string_view table) override;
  bool AttachIndex(CWnd* owner) override;
  bool CanDeleteIndex(uint16_t index) override;
  bool DeleteIndex(uint16_t index) override;

 private:
  LinkSet& links_;
  DBTableItemBase* table_ = nullptr;
  LinkBox* box_ = nullptr;
  std::vector<uint16_t> indexesInUse_;
};

}  // namespace vr
