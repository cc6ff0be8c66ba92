// A list of field items that draws its rows: with tab stops, grey where a filter refuses the field, and with
// a marker in front of fields that stand in an index. Its template says `ownerdraw`.
#pragma once
#include <functional>

#include "designer/fields/item_list_control.h"

namespace vr {

class OwnerDrawFieldListBox : public ItemListControl {
 public:
  static constexpr uint16_t kNoMarker = 65535, kSeveralMarkers = 65534;  // Others are numbers of indexes.

  using ItemListControl::ItemListControl;

  // ---- Markers
  // Rows that are inserted from now on are marked when their field is the first key of an index.
  virtual void SetIndexMarkers(bool);
  virtual void ShowIndexMarkers(bool show) { showMarkers_ = show; }
  virtual void SetMarker(uint16_t marker, int index);
  virtual uint16_t GetMarker(int index) const;

  // ---- Rows whose field the filter refuses are grey. Without a filter none is.
  virtual void SetEntryFilter(std::function<bool(RDFieldDefinition&)> accepts);
  virtual bool IsEntryGreyed(int index) { return IsIndexGreyed(index); }
  bool IsCurrentGreyed() { return IsIndexGreyed(GetCurrentIndex()); }
  bool IsIndexGreyed(int index);
  bool IsItemGreyed(VFieldListItem&);

  int InsertEntry(VFieldListItem&, int index = -1) override;
  bool DrawItem(DRAWITEMSTRUCT&) override;

 protected:
  virtual Color GetMarkerColor(uint16_t marker) const;
  struct RowColors {
    Color ground, text;
  };
  virtual RowColors GetRowColors(bool selected) const;  // of rows that are not grey
  intptr_t OnMessage(const Msg&) override;

 private:
  uint16_t markerFor(VFieldListItem&) const;
  void drawMarker(CDC&, const Rect& row, uint16_t marker) const;

  bool markOnInsert_ = false, showMarkers_ = false;
  std::function<bool(RDFieldDefinition&)> accepts_;
  std::vector<int> tabStops_;  // dialog units
};

}  // namespace vr
