// The fields that a report offers, by their kinds, and what a person can do with those of each kind.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "client/DReport.h"
#include "client/Report.h"
#include "designer/surface/inserting.h"

struct ListedField {
  std::string table;  // only of database fields
  std::string name;
  DraggedField offer;  // empty: the name tells why the table's fields cannot be shown
  bool isUsed = false;
};

struct FieldKind {
  const char* title;
  std::vector<ListedField> (*list)(const vr::client::Report&);
  // What a person can do with a field. Null: the kind of fields lacks that command.
  using Action = void (*)(const vr::client::FieldDefinition&, int32_t window);
  void (*create)(const vr::client::DReport&, int32_t window, const vr::client::Object& project) = nullptr;
  Action edit = nullptr, rename = nullptr, remove = nullptr, browse = nullptr;
  const char* creates = "&New...";  // how the menu calls `create`
};
std::span<const FieldKind> fieldKinds();
