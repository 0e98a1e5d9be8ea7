// Which of a port's targets are bound, and under which ids: `-p ... view`.
#pragma once
#include "fc/persist/binding/list.h"

// Whole reports, text or XML.
int DisplayTargetPersistBinding(SDMDevice& port);
int DisplayAllTargetPersistBindings();

// The table as text, of a list that the caller has.
void print_bindings(SDMDevice& port, const BindingList& list);

// The section of an open document, without the port's element. The second shows the stored table itself, the
// bindings of absent targets too.
void XML_EmitJustOneHBATargetPersistBinding(const SDMDevice& port);
void XML_3_EmitJustOneHBATargetPersistBinding(const SDMDevice& port);
