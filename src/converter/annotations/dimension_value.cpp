/*
 * Turns the number and tolerance of a dimension into text, with codes for scripts and signs. The
 * host is asked first whether the number has decimals or fractions, then for its tolerance and
 * fit. A writer built from both answers counts each number in whole steps, so that rounding
 * happens once, and then joins the digits. If the form or tolerance can't be read, or a number is
 * too large to count, the text is empty, and callers must expect that. The unit of angles is kept
 * in the job's record, so that recipe and configuration are read once.
 */
#include "converter/annotations/dimension_value.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdlib>
#include <numeric>

#include "converter/annotations/note_text.h"
#include "converter/annotations/text_codes.h"
#include "converter/annotations/text_symbols.h"
#include "converter/client/host.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/options.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

// ---- Numbers

// How a number is written. The number is first converted to a count of the smallest steps of its
// form, such as hundredths, eighths or seconds. So it is rounded only once, and rounding up carries
// over to minutes and degrees.
class NumberForm {
 public:
  // `denominator` is 8 for a number that is written in eighths, and 0 for decimals.
  NumberForm(bool isMetric, int32_t angleUnit, int decimals, int denominator)
      : isMetric_(isMetric), angleUnit_(angleUnit), denominator_(denominator) {
    // Nine decimals make 10^9 steps of a unit, and 3600 seconds of a degree raise the scale to
    // 3.6e12, which an int64_t holds easily. More decimals are cut to nine, and a negative count
    // becomes zero.
    constexpr int kMostDecimals = 9;
    if (denominator > 0) {
      // `decimals_` stays 0 here, so the decimals passed in have no effect on a fraction.
      stepsOfUnit_ = denominator;
      return;
    }
    decimals_ = std::clamp(decimals, 0, kMostDecimals);
    for (int i = 0; i < decimals_; i++) stepsOfUnit_ *= 10;
  }

  // Returns the number as a count of smallest steps, such as 1234 for 12.34 in hundredths. Halves
  // are rounded away from zero. A double stores a number like 1.005 as slightly less, so each
  // number is enlarged a little before it is rounded.
  int64_t count(double number) const {
    // Without the enlargement, 1.005 in hundredths gives 100.49999999999999 and would be rounded
    // to 100 instead of 101. As it is a factor, it moves negative numbers away from zero as well.
    // Call canCount first: llround gives no usable result beyond the range of int64_t.
    return std::llround(number * scale() * (1 + 4 * DBL_EPSILON));
  }
  bool canCount(double number) const {
    constexpr double kLargest = 9e15;  // above it, doubles skip whole numbers
    // A NaN or an infinity fails this comparison too, so it is refused like a number that is too
    // large.
    return std::fabs(number) * scale() < kLargest;
  }

  // Returns how many decimals a number needs without zeros at the end. `steps` is the number as a
  // count of the smallest steps. For example, 1250 hundredths are 12.50, which needs one decimal.
  int countDecimals(int64_t steps) const {
    // Zero steps run down to no decimals at all. Negative steps work as well, since the remainder
    // of -10 is 0 and that of -25 is -5.
    int count = decimals_;
    while (count > 0 && steps % 10 == 0) {
      steps /= 10;
      count--;
    }
    return count;
  }

  // Returns the text of a number without its sign, with at least `leastDecimals` decimals. `steps`
  // is the number as a count of the smallest steps, such as 1234 for 12.34 in hundredths.
  std::string write(int64_t steps, int leastDecimals = 0) const {
    // For angles, a unit is already a minute or a second. With no decimals, 12.5 degrees are 750
    // minutes, written as 12 degrees and 30 minutes; 29.9999 degrees round to 1800 minutes and so
    // become 30 degrees and 0 minutes.
    const int64_t size = std::abs(steps), units = size / stepsOfUnit_, rest = size % stepsOfUnit_;
    switch (angleUnit_) {
      case DTARN_ANGLE_MINUTES:
        return std::to_string(units / 60) + kCodeDegree + join(units % 60, rest, 0) + "'";
      case DTARN_ANGLE_SECONDS:
        // Seconds keep all their decimals, even in a metric text: 30 seconds in hundredths are
        // written as 30.00.
        return std::to_string(units / 3600) + kCodeDegree + std::to_string(units / 60 % 60) + "'" +
               join(units % 60, rest, decimals_) + "\"";
      default: {
        std::string text = join(units, rest, leastDecimals);
        // Texts that aren't metric drop the zero before the point, so 0.50 becomes .50. A number
        // such as 10.50 doesn't begin with "0." and is left alone.
        if (!isMetric_ && text.starts_with("0.")) text.erase(0, 1);
        return angleUnit_ == DTARN_ANGLE_DEGREES ? text + kCodeDegree : text;
      }
    }
  }

  std::string writeSigned(double number, int leastDecimals = 0) const {
    // The sign comes from the rounded count, not from the number. So -0.001 in hundredths counts
    // as 0 and gets no minus.
    const int64_t steps = count(number);
    return (steps < 0 ? "-" : "") + write(steps, leastDecimals);
  }

 private:
  double scale() const {
    const int partsOfDegree = angleUnit_ == DTARN_ANGLE_MINUTES   ? 60
                              : angleUnit_ == DTARN_ANGLE_SECONDS ? 3600
                                                                  : 1;
    return static_cast<double>(partsOfDegree * stepsOfUnit_);
  }

  std::string join(int64_t units, int64_t rest, int leastDecimals) const {
    std::string text = std::to_string(units);
    if (denominator_ > 0) {
      if (rest == 0) return text;
      // Shortens the fraction: 2.375 in eighths is 19 steps, so 2 units and a rest of 3, written
      // 2-3/8. With 4 steps the divisor is 4, and 1/2 is written without a leading 0.
      const int64_t common = std::gcd(rest, stepsOfUnit_);
      return (units > 0 ? text + "-" : "") + std::to_string(rest / common) + "/" +
             std::to_string(stepsOfUnit_ / common);
    }
    // Metric numbers lose the zeros at their end, down to `leastDecimals`; the others show the
    // full count of decimals.
    const int decimals = isMetric_ ? std::max(countDecimals(rest), leastDecimals) : decimals_;
    if (decimals == 0) return text;
    // Adding a whole unit keeps the zeros at the front of the rest: 5 hundredths become 105, and
    // without the first digit "05".
    const std::string digits = std::to_string(stepsOfUnit_ + rest).substr(1);
    return text + "." + digits.substr(0, static_cast<size_t>(decimals));
  }

  bool isMetric_;
  int32_t angleUnit_;  // DTARN_ANGLE_...
  int denominator_;
  int decimals_ = 0;
  int64_t stepsOfUnit_ = 1;
};

// ---- What the host says about them

struct Tolerance {
  double upper = 0, lower = 0;  // `lower` is counted downwards
  std::string fit;              // "H7"
};

// The defaults stay in force when the host can't tell the decimals.
struct Form {
  int decimals = 2;
  int denominator = 0, toleranceDenominator = 0;  // 0: no fractions
};

// Returns false in each case, so that a reader can report and give up in one statement.
bool fail(const ZemModelitem* dimension, int status, int32_t toleranceType) {
  dpgWarning(3, "Failed to get info for Dimension %d - error %d %d\n", dimension->id, status,
             toleranceType);
  return false;
}

// The fit is read even if the type is NONE, since it can stand behind a number without a
// tolerance. A missing fit isn't a failure; missing tolerance values are, if the type calls for
// them.
bool readTolerance(const ZemModelitem* dimension, int32_t type, Tolerance* tolerance) {
  if (type != ZEM_TOLERANCE_NONE) {
    const int status = ZemDimensionToleranceGet(dimension, &tolerance->upper, &tolerance->lower);
    if (status != 0) return fail(dimension, status, type);
    monitorDimension("Dimension tolerance: upper = %f; lower = %f\n", tolerance->upper,
                     tolerance->lower);
  }
  int table = ZEM_TOLERANCE_TABLE_NONE, grade = 0;
  char16_t label[ZEM_NAME_SIZE] = {};
  const int status = ZemDimensionTollabelGet(dimension, &table, label, &grade);
  if (status == ZEM_TK_GENERAL_ERROR) {
    dpgWarning(1, "Dimension %d is shown without a fit (err = %d)\n", dimension->id, status);
  }
  if (status != 0) return true;  // the dimension has no fit
  const std::string letters = dtarnTextNarrow(label);
  monitorDimension("Dimension tolerance table: %d, %s %d\n", table, letters.c_str(), grade);
  if (table >= ZEM_TOLERANCE_TABLE_FITS) tolerance->fit = letters + std::to_string(grade);
  return true;
}

bool readFractions(const ZemModelitem* dimension, int32_t toleranceType, Form* form) {
  int status = ZemDimensionDenominatorGet(dimension, &form->denominator);
  if (status != 0 || form->denominator <= 0) {
    dpgWarning(1, "Failed to get denominator for Dimension %d - error %d \n", dimension->id,
               status);
    return false;
  }
  // The tolerance uses the denominator of the value unless the host names another one.
  form->toleranceDenominator = form->denominator;
  if (toleranceType == ZEM_TOLERANCE_NONE) return true;
  status = ZemDimensionTolerancedenominatorGet(dimension, &form->toleranceDenominator);
  if (status == ZEM_TK_E_NOT_FOUND) {
    form->toleranceDenominator = form->denominator;
  } else if (status != 0 || form->toleranceDenominator <= 0) {
    return fail(dimension, status, toleranceType);
  }
  return true;
}

bool readForm(const ZemModelitem* dimension, int32_t toleranceType, Form* form) {
  int isFractional = 0;
  if (int status = ZemDimensionIsFractional(dimension, &isFractional)) {
    return fail(dimension, status, toleranceType);
  }
  if (isFractional) return readFractions(dimension, toleranceType, form);
  int decimals = 0;
  if (ZemDimensionDecimalsGet(dimension, &decimals) == 0) form->decimals = decimals;
  // Value and tolerance share one count of decimals, the larger one. With 2 for the value and 3
  // for the tolerance, both are rounded to thousandths, so the tolerance loses no digit.
  if (ZemDimensionTolerancedecimalsGet(dimension, &decimals) == 0 && decimals > form->decimals) {
    monitorDimension("Dimension decimal %d,  tolerance decimals %d\n", form->decimals, decimals);
    form->decimals = decimals;
  }
  return true;
}

// ---- Both together

class ValueWriter {
 public:
  // Keeps references to the value and the tolerance, so both must outlive the writer.
  ValueWriter(const dtarnDimensionValue& value, const Form& form, const Tolerance& tolerance)
      : value_(value),
        tolerance_(tolerance),
        isMetric_(value.isMetric),
        number_(value.isMetric, value.angleUnit, form.decimals, form.denominator),
        part_(value.isMetric, value.angleUnit, form.decimals, form.toleranceDenominator) {}

  bool canWrite() const {
    // The sum of the absolute values is at least as large as either limit, so one check covers all
    // numbers that write() counts.
    const double largest =
        std::fabs(value_.number) + std::fabs(tolerance_.upper) + std::fabs(tolerance_.lower);
    return number_.canCount(largest) && part_.canCount(largest);
  }

  std::string write() const {
    const std::string number = number_.writeSigned(value_.number);
    // A fit takes the place of a plus-minus tolerance, as in "20 H7". Deviations and limits still
    // follow it, in parentheses.
    if (!tolerance_.fit.empty()) {
      const std::string fitted = number + " " + tolerance_.fit;
      switch (value_.toleranceType) {
        case ZEM_TOLERANCE_DEVIATIONS:
          return fitted + "(" + deviations() + ")";
        case ZEM_TOLERANCE_LIMITS:
          return fitted + "(" + limits() + ")";
        default:
          return fitted;
      }
    }
    // One number serves both directions here: `lower` isn't looked at for the plus-minus types.
    const std::string plusMinus = kCodePlusMinus + part_.writeSigned(tolerance_.upper);
    switch (value_.toleranceType) {
      case ZEM_TOLERANCE_NONE:
        return number;
      case ZEM_TOLERANCE_DEVIATIONS:
        return number + deviations();
      case ZEM_TOLERANCE_LIMITS:
        // Limits replace the number itself; without a fit, the nominal value isn't shown.
        return limits();
      case ZEM_TOLERANCE_PLUS_MINUS:
        return number + plusMinus;
      case ZEM_TOLERANCE_SMALL_PLUS_MINUS:
        return number + kCodeUpper + plusMinus + kCodeScriptEnd;
      default:
        return "";
    }
  }

 private:
  static std::string stack(const std::string& upper, const std::string& lower) {
    return kCodeUpper + upper + kCodeLower + lower + kCodeScriptEnd;
  }

  // Returns the number of decimals for two tolerances that stand one above the other: as many as
  // the longer one needs. Both are given as counts of the smallest steps, such as 25 for 0.25 in
  // hundredths.
  int sharedDecimals(int64_t a, int64_t b) const {
    return std::max(part_.countDecimals(a), part_.countDecimals(b));
  }

  std::string deviations() const {
    // `lower` is negated because it is counted downwards. In metric hundredths, 0.25 and 0.1
    // become 25 and -10 steps; they share two decimals and are written as +0.25 above -0.10. A
    // negative `lower` gives a plus sign.
    const int64_t upper = part_.count(tolerance_.upper), lower = -part_.count(tolerance_.lower);
    const int decimals = sharedDecimals(upper, lower);
    const auto deviation = [&](int64_t steps, const char* signOfZero) {
      // A metric zero is a bare 0 without sign or decimals. Otherwise it keeps both, such as +.00
      // above and -.00 below.
      if (steps == 0 && isMetric_) return std::string("0");
      const char* sign = steps > 0 ? "+" : steps < 0 ? "-" : signOfZero;
      return sign + part_.write(steps, decimals);
    };
    return stack(deviation(upper, "+"), deviation(lower, "-"));
  }

  std::string limits() const {
    // The sum is rounded, not its parts: 10.004 with an upper tolerance of 0.004 is 10.008 and
    // gives 10.01 in hundredths, while parts rounded singly would give 10.00.
    const int64_t upper = part_.count(value_.number + tolerance_.upper);
    const int64_t lower = part_.count(value_.number - tolerance_.lower);
    const int decimals = sharedDecimals(upper, lower);
    const auto limit = [&](int64_t steps) {
      return (steps < 0 ? "-" : "") + part_.write(steps, decimals);
    };
    return stack(limit(upper), limit(lower));
  }

  const dtarnDimensionValue& value_;
  const Tolerance& tolerance_;
  const bool isMetric_;
  const NumberForm number_;
  const NumberForm part_;  // for tolerances
};

// ---- Angles

int32_t readAngleUnit(const dtarnFile* job) {
  // The recipe goes before the configuration. A 0 passes on to the configuration silently, other
  // values outside the range with a warning.
  const int fromRecipe = drcpFileGetInteger(job->file->recipe->adapter, "angleDimUnit", 0);
  if (fromRecipe >= DTARN_ANGLE_DEGREES && fromRecipe <= DTARN_ANGLE_SECONDS) return fromRecipe;
  if (fromRecipe != 0) dpgWarning(1, "Unknow value [%d] of angle unit type\n", fromRecipe);

  std::string name;
  if (dtarnConfigoptGet("angle_unit_default", &name) != 0 &&
      dtarnConfigoptGet("angle_unit", &name) != 0) {
    dpgWarning(1, "Failed to get angle unit from Tarn configuration file\n");
    return DTARN_ANGLE_DEGREES;
  }
  constexpr const char* names[] = {"ANG_DEG", "ANG_MIN", "ANG_SEC"};
  for (int32_t i = 0; i < 3; i++) {
    // The order of the names must match the constants, which are reached by counting up from
    // DTARN_ANGLE_DEGREES.
    if (dpgStricmp(name.c_str(), names[i]) == 0) return DTARN_ANGLE_DEGREES + i;
  }
  dpgWarning(3, "Unknown angle unit [%s] from Tarn configuration file\n", name.c_str());
  return DTARN_ANGLE_DEGREES;
}

struct AngleUnit {
  int32_t unit = DTARN_ANGLE_NONE;  // not read yet
};

}  // namespace

// Returns "" after a warning if the form or the tolerance can't be read or a number is too large.
// An unknown tolerance type without a fit also gives "", but without a warning.
std::string dtarnDimensionValueText(const ZemModelitem* dimension,
                                    const dtarnDimensionValue& value) {
  Tolerance tolerance;
  Form form;
  if (!readForm(dimension, value.toleranceType, &form) ||
      !readTolerance(dimension, value.toleranceType, &tolerance)) {
    return "";
  }
  const ValueWriter writer(value, form, tolerance);
  if (!writer.canWrite()) {
    dpgWarning(3, "Dimension %d has an impossible value\n", dimension->id);
    return "";
  }
  return writer.write();
}

// Written in the metric way, so 2.5 with two decimals is "2.5", or "2.50" if `keepsZeros` is set.
// A number too large to count falls back to std::to_string and its six decimals.
std::string dtarnNumberText(double number, int decimals, bool keepsZeros) {
  const NumberForm form(true, DTARN_ANGLE_NONE, decimals, 0);
  return form.canCount(number) ? form.writeSigned(number, keepsZeros ? decimals : 0)
                               : std::to_string(number);
}

int32_t dtarnDimensionGetToleranceType(const ZemModelitem* dimension) {
  if (dimension->type == ZEM_ITEM_REF_DIMENSION) return ZEM_TOLERANCE_NONE;
  int isShown = 0, type = ZEM_TOLERANCE_NONE;
  int status = ZemDimensionIsToleranceDisplayed(dimension, &isShown);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgWarning(1, "Dimension %d is shown without a tolerance (err = %d)\n", dimension->id, status);
  }
  // Any failure here means no tolerance; ZEM_TK_E_NOT_FOUND is an ordinary answer and gets no
  // warning.
  if (status != 0 || isShown != 1) return ZEM_TOLERANCE_NONE;
  status = ZemDimensionToltypeGet(dimension, &type);
  if (status == 0) return type;
  dpgWarning(1, "Dimension %d is shown with limits, whatever its tolerance looks like (err = %d)\n",
             dimension->id, status);
  return ZEM_TOLERANCE_LIMITS;
}

int32_t dtarnFileGetAngleUnit(dtarnFile* job) {
  int32_t& unit = job->record<AngleUnit>().unit;
  // Each result of readAngleUnit is a real unit, so the reading and its warnings happen once for a
  // job.
  if (unit == DTARN_ANGLE_NONE) unit = readAngleUnit(job);
  return unit;
}

bool dtarnDimensionGetText(dtarnFile* job, const ZemModelitem* dimension, std::string* text) {
  // The number is 0 and the angle unit is NONE until the host's answers below fill them in.
  dtarnDimensionValue value = {0, DTARN_ANGLE_NONE, dtarnDimensionGetToleranceType(dimension),
                               job->model->metric};
  if (int status = ZemDimensionNomvalueGet(dimension, &value.number)) {
    dpgWarning(
        1, "ZemDimensionNomvalueGet failed in dtarnDimensionGetText for dimension %d - error %d\n",
        dimension->id, status);
    return false;
  }
  int type = 0;
  if (int status = ZemDimensionTypeGet(dimension, &type)) {
    dpgWarning(1, "Dimension %d is left out: its type isn't known (err = %d)\n", dimension->id,
               status);
    return false;
  }
  // Other types keep DTARN_ANGLE_NONE, which writes no degree sign.
  if (type == ZEM_DIM_ANGLE) value.angleUnit = dtarnFileGetAngleUnit(job);
  *text = dtarnDimensionValueText(dimension, value);
  // `text` has been overwritten by now, even when the result is false; the earlier returns leave
  // it as it was.
  return !text->empty();
}
