// Adds records to a trail, the history of a model, and removes them.
#include "neutral/schema/records.h"

void ND_PDMTrail_L03_i::addRecord(xrchandle<ND_PDMTRecord_L03> record) {
  if (!xisobject(getRecords().get())) setRecords(xnew<ND_PDMTRecordList_l03>());
  getRecords()->append(record);
}

void ND_PDMTrail_L03_i::removeRecords(xint application, xint instance) {
  const auto records = getRecords();
  if (!xisobject(records.get())) return;
  for (int i = records->getarraysize() - 1; i >= 0; i--) {
    const auto record = records->get(i);
    if (!xisobject(record.get()) || record->getApplicationInstanceId() != instance) continue;
    const auto owner = record->getApplicationId();
    if (xisobject(owner.get()) && owner->getName() == application) records->removeRange(i, i + 1);
  }
}
