#include "scripts/defence/field_contacts.h"

#include "scripts/defence/match_field.h"

void FieldContacts::begin() {}
void FieldContacts::begin_step() {}
void FieldContacts::check_bases(int) {}
void FieldContacts::check_base(int, int) {}
bool FieldContacts::try_tag(int, double) { return false; }
void FieldContacts::check_ways() {}
int FieldContacts::base_of(int) const { return 0; }
bool FieldContacts::try_wall_catch(const engine::Vec3&, const engine::Vec3&) { return false; }
