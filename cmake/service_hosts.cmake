# Servers and pages that the program may use, host names without "https://". None exist by default: what depends on an
# empty one isn't shown. Included by src/CMakeLists.txt; foundation/network/service_hosts.h tells what each is for.
set(service_hosts_definitions)
foreach(name COMPONENT_SERVER TEMPLATE_SERVER WEB_SITE SECOND_WEB_SITE HELP_SITE PURCHASE_SERVER REPORT_SERVER
        CRASH_REPORT_SERVER PRODUCT_PAGE SUPPORT_PAGE FORUM_PAGE FACEBOOK_PAGE TWITTER_PAGE COMPONENT_DIGESTS
        PACKAGE_NAMES)
    set(ORVELLE_${name} "" CACHE STRING "See src/foundation/network/service_hosts.h")
    list(APPEND service_hosts_definitions "ORVELLE_${name}=\"${ORVELLE_${name}}\"")
endforeach()
set_source_files_properties(foundation/network/service_hosts.cpp PROPERTIES
    COMPILE_DEFINITIONS "${service_hosts_definitions}")
