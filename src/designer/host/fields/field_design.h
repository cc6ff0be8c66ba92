// The fields of a report as their design host edits them.
#pragma once
#include "designer/host/design.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/fields/running_total.h"
#include "report/fields/special_fields.h"
#include "served/IDDatabaseFieldDefinition.h"
#include "served/IDFieldDefinition.h"
#include "served/IDFormulaFieldDefinition.h"
#include "served/IDParameterFieldDefinition.h"
#include "served/IDRunningTotalFieldDefinition.h"
#include "served/IDSQLExpressionFieldDefinition.h"

namespace vr {

// Declares the design classes for fields, each of which joins an engine class with the interface
// that a host sees. FieldDesign serves the general field interface and DatabaseFieldDesign the
// browsing of data, while formulas, SQL expressions, running totals and parameters share renaming
// and removal through NamedFieldDesign. The table in faces.cpp chooses among them by interface id
// and engine class.
class FieldDesign : public Faces<FieldDesign, DesignOf<RDFieldDefinition>, IDFieldDefinition> {
 public:
  using Faces::Faces;

  std::string getFieldFullName() const;
};

class DatabaseFieldDesign
    : public Faces<DatabaseFieldDesign, DesignOf<RDDatabaseFieldDefinition>, IDDatabaseFieldDefinition> {
 public:
  using Faces::Faces;

  // Takes no Ready, unlike the calls below that edit, rename or delete a field.
  Status browseData(HostWindow);
};

// What all fields have in common that have a name of their own. Defined in field_edits.cpp, for the classes
// below.
template <class Field>
class NamedFieldDesign : public DesignOf<Field> {
 public:
  using DesignOf<Field>::DesignOf;

 protected:
  // Protected, because each interface has its own name for this, such as renameFormula or
  // renameParameterField. The public methods of the derived classes are what a host calls.
  Status rename(HostWindow);
  // The template's bodies are in a source file, so a further field class that uses them needs its
  // instantiation there, or the program does not link.
  Status remove();
};

class FormulaDesign
    : public Faces<FormulaDesign, NamedFieldDesign<RDFormulaFieldDefinition>, IDFormulaFieldDefinition> {
 public:
  using Faces::Faces;

  Status editFormula(Ready, HostWindow);
  Status deleteFormula(Ready);
  Status renameFormula(Ready, HostWindow);
};

class SQLExpressionDesign
    : public Faces<SQLExpressionDesign, NamedFieldDesign<RDSQLExpressionFieldDefinition>,
                   IDSQLExpressionFieldDefinition> {
 public:
  using Faces::Faces;

  Status editSQLExpressionField(Ready, HostWindow);
  Status renameSQLExpressionField(Ready, HostWindow);
  Status deleteSQLExpressionField(Ready);
};

class RunningTotalDesign : public Faces<RunningTotalDesign, NamedFieldDesign<RDRunningTotalFieldDefinition>,
                                        IDRunningTotalFieldDefinition> {
 public:
  using Faces::Faces;

  Status editRunningTotalField(Ready, HostWindow);
  Status renameRunningTotalField(Ready, HostWindow);
  Status deleteRunningTotalField(Ready);
};

// The engine's class for parameters is RDPromptingVarFieldDefinition; a search for the host's word
// alone does not lead to it.
class ParameterDesign : public Faces<ParameterDesign, NamedFieldDesign<RDPromptingVarFieldDefinition>,
                                     IDParameterFieldDefinition> {
 public:
  using Faces::Faces;

  Status editParameterField(Ready, HostWindow);
  Status renameParameterField(Ready, HostWindow);
  Status deleteParameterField(Ready);
};

}  // namespace vr
