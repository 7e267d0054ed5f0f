#pragma once

class Rows;

// Of the report, its title page, its generated sections, and the captions of tables and figures.
void registerReportEditors();

// The kinds and sizes of pictures: the rows of an OUTPUT SETTINGS object.
void addOutputSettings(const Rows& rows);
