#pragma once

#include <string>
#include <string_view>

// Pages of the maker's web sites, opened in the person's browser. The addresses are empty, and nothing is opened, where
// the build names no site.

std::string FormatSitePageUrl(std::string_view page); // "+page" is on the second site
void OpenSitePage(std::string_view page);

// For LSetOnlineHelp: help that isn't installed with the program.
std::string FormatOnlineHelpUrl(std::string_view page);

// An address that came over the network. Only http and https: LOpenURL opens local files, too.
bool OpenWebAddress(std::string_view address);

void OpenNewsletterPage(const std::string& site); // of one of the sites
void OpenSuggestionPage();
void OpenProblemReportPage();
