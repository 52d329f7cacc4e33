/*
 * Reads the licence texts from the checkout and looks for names and terms that must appear in
 * them.
 */
#include "scripts/lobby/license_notices.h"

#include <gtest/gtest.h>

#include "engine/io/files.h"
#include "support/checkout.h"

static bool holds(const std::string& text, std::string_view wanted) { return text.find(wanted) != text.npos; }

TEST(LicenseNotices, EverySectionNamesItsRightsHoldersAndTerms) {
    // The resource root has to be set before the first text is asked for.
    engine::files::set_resource_root(checkout::folder());
    const std::string engine = license_notices::text_for(0), components = license_notices::text_for(1);
    EXPECT_FALSE(engine.starts_with(" "));
    // The line breaks make sure it stands as a heading, not just within a sentence.
    EXPECT_TRUE(holds(components, "\nFreeType\n"));
    EXPECT_TRUE(holds(components, "David Turner, Robert Wilhelm and Werner Lemberg\n"));
    EXPECT_TRUE(holds(components, "License: LGPL-2+\n"));
    EXPECT_TRUE(holds(components, "GNU LIBRARY GENERAL PUBLIC LICENSE"));
    EXPECT_TRUE(holds(license_notices::text_for(5), "Adobe"));
    EXPECT_EQ(license_notices::text_for(2), license_notices::text_for(5));
}
