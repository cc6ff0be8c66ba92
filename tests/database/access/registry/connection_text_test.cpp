#include "database/access/registry/connection_text.h"

using namespace vr;

TEST_CASE("A value is found in a connection text") {
  const struct {
    const char *key, *text, *value;
  } cases[] = {
      {"user id", "A=1;USER ID=Ann;B=2", "Ann"},
      {"password", "Password Hint=pet;Password=Rex", "Rex"},
      {"db", "DBQ=file", "none"},
      {"uid", "A=1; UID=Ann", "none"},
      {"provider", "Data Provider=Inner;Provider=Outer", "Outer"},
      {"dsn", "Properties=\"DSN=Shop\"", "Shop"},
      {"dsn", "DSN= \"Shop\";", " \"Shop\""},
      {"dsn", "DSN;A=1", "none"},
      {"dsn", "DSN=", ""},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    CHECK(DBFindConnectValue(c.key, c.text).value_or(DBConnectValue{"none"}).value == c.value);
  }
}

TEST_CASE("Each part of a log-on has keys in an order") {
  const DBConnectParts parts = DBParseOleDbConnectString("uid=b;User ID=a;pwd=p;Database=;DB=shop");
  CHECK(parts.userId == "a");
  CHECK(parts.password == "p");
  CHECK(parts.database == "shop");
  CHECK(parts.source == "unknown");
}

TEST_CASE("A connection is described, or passed through the data-shape provider") {
  const struct {
    const char *text, *descriptor, *shaped;
  } cases[] = {
      {"A=1;Provider=P;DSN=S", "provider=msdatashape;data source=S;data provider=P",
       "Provider=MSDataShape;A=1;Data Provider=P;DSN=S"},
      {"Driver=D;Server=H", "provider=msdatashape;driver=D;server=H",
       "Provider=MSDataShape;Driver=D;Server=H"},
      {"Provider=MSDataShape.1;Data Provider=P", "provider=msdatashape;data provider=P",
       "Provider=MSDataShape.1;Data Provider=P"},
  };
  for (const auto& c : cases) {
    CHECK(DBBuildOleDbConnectString(c.text, DBConnectForm::Descriptor).source == c.descriptor);
    CHECK(DBBuildOleDbConnectString(c.text, DBConnectForm::Shaped).text == c.shaped);
  }
}
