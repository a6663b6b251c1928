/*
 * Looks up annotation records by key, creating absent ones and chaining them newest first.
 */
#include "converter/models/annotation_record.h"

#include "converter/entry/file.h"

dtarnAnnotationRecord* dtarnFileGetAnnotationRecord(dtarnFile* job, int32_t key) {
  dtarnAnnotationRecords& records = job->model->annotationRecords;
  const auto [entry, isNew] = records.byKey.try_emplace(key);
  // Later insertions don't move unordered_map elements, so the list can keep this pointer.
  dtarnAnnotationRecord* record = &entry->second;
  if (isNew) {
    record->next = records.newest;
    records.newest = record;
  }
  return record;
}
