// Records of a trail: adding and removing them.
#include "neutral/schema/records.h"

void ND_PDMTrail_L03_i::addRecord(xrchandle<ND_PDMTRecord_L03> record) {
  if (getRecords().isNull()) setRecords(xnew<ND_PDMTRecordList_l03>());
  getRecords()->append(record);
}

void ND_PDMTrail_L03_i::removeRecords(xint application, xint instance) {
  const auto records = getRecords();
  if (records.isNull()) return;
  for (int i = records->getarraysize() - 1; i >= 0; i--) {
    const auto record = records->get(i);
    if (record.isNull() || record->getApplicationInstanceId() != instance) continue;
    const auto owner = record->getApplicationId();
    if (!owner.isNull() && owner->getName() == application) records->removeRange(i, i + 1);
  }
}
