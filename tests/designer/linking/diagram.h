// A diagram over tables that no driver has to read. Each field has an index of its own.
//
//   Diagram diagram({"orders: id customer", "customers: id"});
//   diagram.link("orders.customer customers.id");
//   diagram.links();  // "orders.customer>customers.id"
#pragma once
#include <doctest/doctest.h>

#include <sstream>

#include "designer/linking/index_service.h"
#include "framework/options/options_store.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"

namespace vr {

using LinkMessages = LinkSet::Messages;

inline std::string linksText(const LinkSet& set) {
  std::string text;
  for (const BoxLink& link : set.GetLinks())
    for (const LinkedRows& rows : link.pairs)
      text += (text.empty() ? "" : " ") + link.from->GetName() + '.' + link.from->GetFieldName(rows.fromRow) +
              '>' + link.to->GetName() + '.' + link.to->GetFieldName(rows.toRow);
  return text;
}

struct Diagram {
  DBOpenedDatabase database;
  LinkSet set{std::make_unique<ReportLinkContext>(database)};

  Diagram(const std::vector<std::string>& tables) {
    GetDatabaseOptions().AutoSmartLinkWhenEnterGL = false;
    for (const std::string& text : tables) add(text);
    set.ReloadDiagram();
  }
  ~Diagram() { CHECK(DialogScript::failures() == ""); }

  // Without keys, each field gets an index.
  DBTableRecord& add(const std::string& text, std::vector<std::vector<uint16_t>> indexes = {}) const {
    std::istringstream words(text);
    DBTableRecord table;
    words >> table.name;
    table.name.pop_back();
    table.location = table.name + ".dbf";
    for (std::string field; words >> field;)
      table.fields.push_back({.name = field, .type = FieldType::Int32s, .length = 4});
    if (indexes.empty())
      for (uint16_t field = 0; field < table.fields.size(); ++field) indexes.push_back({field});
    for (const auto& keys : indexes) table.indexes.push_back({.keyFields = keys});
    return database.Connection().Append(std::move(table));
  }

  LinkBox& box(std::string_view name) const {
    LinkBox* found = set.FindBoxByName(name);
    REQUIRE(found);
    return *found;
  }
  // "table.field table.field"
  FieldPair pair(const std::string& text) const {
    const size_t blank = text.find(' '), dot = text.find('.'), secondDot = text.rfind('.');
    LinkBox &from = box(text.substr(0, dot)), &to = box(text.substr(blank + 1, secondDot - blank - 1));
    return {&from, from.FindRowByName(text.substr(dot + 1, blank - dot - 1)).value(), &to,
            to.FindRowByName(text.substr(secondDot + 1)).value()};
  }
  bool link(const std::string& text, LinkMessages messages = LinkMessages::Hide) {
    return set.AddLinkPair(pair(text), messages);
  }
  BoxLink linkBetween(std::string_view from, std::string_view to) const {
    const BoxLink* found = set.FindLink(box(from), box(to));
    REQUIRE(found);
    return *found;
  }

  std::string links() const { return linksText(set); }
  const DBLinkList& stored() const { return database.Connection().links; }
};

}  // namespace vr
