#pragma once

#include "foundation/texts/dates.h"

#include <string>
#include <vector>

// Whether people like the program. Some are asked, once: at the end of a run, or at a time of its own, for which the
// program is started.

void ScheduleSurvey(LDateTime now); // draws whether this person is asked, and when

enum class SurveyTime { AtClose, AtItsOwn };
bool RunSurveyWizard(SurveyTime time); // true when the person wants to try the program first

void PutOffSurvey();  // to the end of the run
bool TakeSurveyDue(); // true when it was put off; once

bool IsSurveyLaunch(const std::vector<std::string>& arguments);
bool HandleSurveyLaunch(); // true when this process was started for the survey alone, which is over
